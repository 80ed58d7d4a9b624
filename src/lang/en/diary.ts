/** Categories, staking and portfolios. */
export default {
  'Категория «{c}» уже есть': 'Category “{c}” already exists',
  'Прочее': 'Other',
  'Трейдинг': 'Trading',
  'Торговый бот': 'Trading bot',
  'Сбербанк': 'Sberbank',

  'Ежедневно': 'Daily',
  'Еженедельно': 'Weekly',
  'Ежемесячно': 'Monthly',
  'Ежегодно': 'Yearly',
  'Свой период': 'Custom period',
};
