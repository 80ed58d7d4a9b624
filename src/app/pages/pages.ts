/** All pages: their ids, their places in the navigation and their titles. */

/** The main tabs in swipe order: [id, label, icon]. */
export const MAIN_TABS: readonly (readonly [id: string, label: string, icon: string])[] = [
  ['overview', 'Обзор', 'overview'],
  ['portfolio', 'Портфель', 'portfolio'],
  ['assets', 'Активы', 'assets'],
  ['analytics', 'Аналитика', 'analytics'],
  ['operations', 'Операции', 'operations'],
];

type Heading = readonly [title: string, subtitle: string];

/**
 * Where a page is in the navigation: "tab" is a main tab, "outside" a page from which Back leads to the main tab that
 * was open before, and "own" a page without the tab bar. For a subpage, the id of the page above.
 */
type Place = 'tab' | 'outside' | 'own' | PageId;

const PAGES = {
  overview: ['tab', 'Jovimar', 'Ваш капитал. Ваш контроль. Ваше будущее.'],
  portfolio: ['tab', 'Портфель', 'Распределение активов, план и отклонения'],
  assets: ['tab', 'Активы', 'Динамика всех активов · живые котировки'],
  analytics: ['tab', 'Аналитика', 'Графики за выбранный период'],
  operations: ['tab', 'Операции', 'Покупки, продажи и движение средств'],
  opsall: ['operations', 'Все операции', 'Поиск, фильтры и группировка'],
  settings: ['outside', 'Настройки', 'Оформление, курс, котировки, портфель'],
  'set-account': ['settings', 'Аккаунт', 'Почта, синхронизация, устройства'],
  'set-look': ['settings', 'Оформление', 'Тема, язык, масштаб'],
  'set-money': ['settings', 'Валюта и курс', 'Валюты отображения и их курсы'],
  'set-quotes': ['settings', 'Котировки и связь', 'Частота, маршрут, свечи'],
  'set-portfolio': ['settings', 'Портфель', 'Название, категории, активы'],
  'set-security': ['settings', 'Безопасность', 'Код, отпечаток, аутентификатор, сеансы'],
  'set-about': ['settings', 'О приложении', 'Версия, обновления, поддержка'],
  themes: ['set-look', 'Кастомные темы', 'Оформление, настроение и анимация'],
  voice: ['own', 'Ruzer', 'Новости, сообщество и идеи'],
  markets: ['outside', 'Рынки', 'Макроэкономика и данные рынка'],
  'mk-mcap': ['markets', 'Капитализация рынка', 'Все криптовалюты и доля Bitcoin'],
  'mk-fng': ['markets', 'Индекс страха и жадности', 'Настроение рынка от 0 до 100'],
  'mk-difficulty': ['markets', 'Сложность сети Bitcoin', 'Майнинг: сложность, хешрейт, прогноз'],
  'mk-etf': ['markets', 'Bitcoin-ETF', 'Притоки в спотовые фонды США'],
  'mk-liq': ['markets', 'Ликвидации', 'Шесть крупных бирж в реальном времени'],
  library: ['outside', 'Библиотека', 'Статьи команды Jovimar'],
  'lib-read': ['library', 'Библиотека', 'Статья'],
  'lib-edit': ['library', 'Статья', 'Редактор'],
  bot: ['outside', 'Торговый бот', 'Бета · симулятор стратегии на истории'],
} as const satisfies Record<string, readonly [place: string, ...heading: Heading]>;

/** The id of a page. The code that draws the page registers under this id. */
export type PageId = keyof typeof PAGES;

const pages: ReadonlyMap<string, readonly [place: Place, ...heading: Heading]> = new Map(Object.entries(PAGES));

const listPagesAt = (place: Place): readonly string[] => [...pages].flatMap(([id, [its]]) => (its === place ? id : []));

/** Pages outside the main tabs. Back leads from them to the main tab that was open before. */
export const PAGES_OUTSIDE_TABS = listPagesAt('outside');
export const PAGES_WITHOUT_TAB_BAR = listPagesAt('own');

/** The id of the page to which a subpage belongs in the navigation; null for a top-level page. */
export function getParentPageId(id: string): string | null {
  const [place = ''] = pages.get(id) ?? [];
  return pages.has(place) ? place : null;
}

/**
 * The top-level page above a page, or the page itself if it is a top-level one. Its tab or menu item is highlighted.
 */
export function getTopLevelPage(pageId: string): string {
  const parent = getParentPageId(pageId);
  return parent === null ? pageId : getTopLevelPage(parent);
}

/** Title and subtitle, as phrases to translate. */
export function getPageHeadingPhrases(pageId: string): Heading {
  const [, ...heading] = pages.get(pageId) ?? PAGES.overview;
  return heading;
}
