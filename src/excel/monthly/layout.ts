/**
 * The monthly workbook, the user's own report: one row a day. The import finds its way by these words,
 * and the export writes them, in every language of the interface.
 */

// As written: the names of its sheets.
export const SHEET_NAMES = {
  quantities: 'Активы',
  assetValues: 'Динамика всех активов',
  categories: 'Распределение активов',
  totals: 'Общая динамика',
  plan: 'Состав портфеля',
  subPlans: 'Глубокий состав',
  /** As some of the workbooks spell it. */
  subPlansMisspelt: 'Глубойкий состав',
  notes: 'Комментарии',
  results: 'Итоги',
  operations: 'Операции',
  charts: 'Графики',
};

// As written: titles and headers.
export const SHEET_LABELS = {
  date: 'Дата',
  quantities: 'Количество активов',
  price: 'Курс',
  dollarBlock: 'Активы $',
  rubleBlock: 'Активы руб.',
  bitcoinBlock: 'Активы BTC',
  usd: '$',
  rub: 'Руб',
  btc: 'BTC',
  dollarRate: 'Доллар',
  bitcoinPrice: 'Биткоин',
  change: 'Изм',
  changeUsd: 'Изм ($)',
  changeRub: 'Изм (руб)',
  changeBtc: 'Изм (BTC)',
  changePct: 'Изм (%)',
  plan: 'Соотношение (по плану)',
  total: 'Итог',
  latest: 'Последние данные',
};

// As written: how a reader knows them in workbooks kept by hand.
export const LABEL_PATTERNS = {
  quantities: /^количество/i,
  dollarBlock: /^активы \$$/i,
  anyBlock: /^активы/i,
  /** "Изм ($)" and "Изменение", but not the category "Измайлово". */
  change: /^изм(?:ен|(?!\p{L}))/iu,
  plan: /^соотношение \(по плану\)/i,
  planTotal: /^итог/i,
  groupTotal: /итог/i,
};

/** The sheets of days have a row of titles, a row of headers, then the days. Rows count from 0. */
export const TITLE_ROW = 0;
export const HEADER_ROW = 1;
export const FIRST_DAY_ROW = 2;
