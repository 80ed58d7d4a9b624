/** Maps the tickers and the names of categories in monthly reports to the current ones. */

const TICKER_ALIASES = new Map([
  ['GOLD', 'XAUT'],
  ['USTC', 'USDC'],
  ['CRCL', 'CRCLon'],
  ['COIN', 'COINon'],
  ['MSTR', 'MSTRon'],
]);

/**
 * Not translated: names in reports, in lower case, and the categories that they stand for. "1 уровень" and "2 уровень"
 * are sub-accounts of an exchange.
 */
const CAT_ALIASES = new Map([
  ['биткоин', 'Биткоин долгосрок'],
  ['биткоин долгосрок', 'Биткоин долгосрок'],
  ['спекуляции', 'Трейдинг'],
  ['трейдинг', 'Трейдинг'],
  ['торговый бот', 'Торговый бот'],
  ['валютный фонд', 'Валютный фонд'],
  ['золото', 'Золото'],
  ['альта', 'Альта'],
  ['токены акций', 'Токены акций'],
  ['токен акции', 'Токены акций'],
  ['1 уровень', 'Байбит (1 ур.)'],
  ['2 уровень', 'Байбит (2 ур.)'],
]);

// Not translated: the categories whose value the user enters by hand.
export const MANUAL_CATEGORIES: readonly string[] = ['Трейдинг', 'Торговый бот'];

// Not translated: the category of unknown tickers.
export const OTHER_CATEGORY = 'Прочее';

// Not translated: patterns for the titles of planned shares, and the categories that these shares belong to.
const CATEGORIES_BY_GROUP_TITLE = [
  [/акци/i, 'Токены акций'],
  [/альт/i, 'Альта'],
] as const;

/** Returns the current name of a category that a report may call differently. */
export function normalizeCategoryName(name: string | null | undefined): string {
  const clean = (name ?? '').trim().replace(/\s+/g, ' ');
  return CAT_ALIASES.get(clean.toLowerCase()) ?? clean;
}

/** Returns the current ticker of an asset that a report may call differently. */
export function normalizeTicker(ticker: string): string {
  return TICKER_ALIASES.get(ticker.trim()) ?? ticker.trim();
}

export function findCategoryByGroupTitle(title: string): string {
  return CATEGORIES_BY_GROUP_TITLE.find(([part]) => part.test(title))?.[1] ?? title;
}
