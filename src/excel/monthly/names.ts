/** The workbooks have called one thing by several names over the years. */

const TICKER_ALIASES = new Map([
  ['GOLD', 'XAUT'],
  ['USTC', 'USDC'],
  ['CRCL', 'CRCLon'],
  ['COIN', 'COINon'],
  ['MSTR', 'MSTRon'],
]);

// As written: a workbook's name in small letters, and the diary's category. The levels are an exchange's sub-accounts.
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

// As written: the categories whose value is entered by hand.
export const MANUAL_CATS: readonly string[] = ['Трейдинг', 'Торговый бот'];

// As written: the category of a ticker that nobody knows.
export const OTHER_CATEGORY = 'Прочее';

// As written: a group of the plan inside categories is known by a part of its title.
const GROUPS = [
  [/акци/i, 'Токены акций'],
  [/альт/i, 'Альта'],
] as const;

export function normCat(name: string | null | undefined): string {
  const clean = (name ?? '').trim().replace(/\s+/g, ' ');
  return CAT_ALIASES.get(clean.toLowerCase()) ?? clean;
}

export function normTicker(ticker: string): string {
  return TICKER_ALIASES.get(ticker.trim()) ?? ticker.trim();
}

export function findCategoryByGroupTitle(title: string): string {
  return GROUPS.find(([part]) => part.test(title))?.[1] ?? title;
}
