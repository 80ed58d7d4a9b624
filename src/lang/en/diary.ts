/** Categories, staking and portfolios. */
export default {
  'Категория «{c}» уже есть': 'Category “{c}” already exists',
  'операция с «{c}» из версии 1.0': 'operation with “{c}” from version 1.0',
  Прочее: 'Other',
  Трейдинг: 'Trading',
  'Торговый бот': 'Trading bot',
  Сбербанк: 'Sberbank',

  Ежедневно: 'Daily',
  Еженедельно: 'Weekly',
  Ежемесячно: 'Monthly',
  Ежегодно: 'Yearly',
  'Свой период': 'Custom period',
};
