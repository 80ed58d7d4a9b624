/**
 * The layout of the user's monthly report, an Excel workbook with one row for each day. The import looks for the
 * Russian names of its sheets and columns, and the export writes them. They are therefore the same in every language of
 * the app.
 */

// Not translated: the names of the sheets.
export const SHEET_NAMES = {
  quantities: 'Активы',
  assetValues: 'Динамика всех активов',
  categories: 'Распределение активов',
  totals: 'Общая динамика',
  plan: 'Состав портфеля',
  subPlans: 'Глубокий состав',
  /** The name of the sheet `subPlans` with a spelling mistake that some reports have. */
  subPlansMisspelt: 'Глубойкий состав',
  notes: 'Комментарии',
  results: 'Итоги',
  operations: 'Операции',
  charts: 'Графики',
};

// Not translated: titles and headers.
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

// Not translated: patterns that find titles and headers in reports edited by hand.
export const LABEL_PATTERNS = {
  quantities: /^количество/i,
  dollarBlock: /^активы \$$/i,
  anyBlock: /^активы/i,
  /**
   * Matches the headers of columns with a change in value, such as "Изм ($)" and "Изменение", but not the category
   * "Измайлово".
   */
  change: /^изм(?:ен|(?!\p{L}))/iu,
  plan: /^соотношение \(по плану\)/i,
  planTotal: /^итог/i,
  groupTotal: /итог/i,
};

/** The row of the title in a sheet that has a row for each day. Rows are numbered from 0. */
export const TITLE_ROW = 0;
export const HEADER_ROW = 1;
export const FIRST_DAY_ROW = 2;
