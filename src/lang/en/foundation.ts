export default {
  'только что': 'just now',
  '{n} сек назад': '{n} sec ago',
  '{n} мин назад': '{n} min ago',
  '{n} ч назад': '{n} h ago',
};
