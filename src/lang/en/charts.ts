/**
 * Maps three short Russian chart labels and notices to English.
 */
export default {
  'К последним данным': 'Go to the latest data',
  Автомасштаб: 'Auto scale',
  'Нет данных за выбранный период': 'No data for this period',
};
