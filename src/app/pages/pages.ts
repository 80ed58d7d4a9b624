/** The vocabulary of pages: their kinds, their parents and their names. */

/** The main tabs in swipe order: [id, label, icon]. */
export const NAV: readonly (readonly [id: string, label: string, icon: string])[] = [
  ['overview', 'Обзор', 'overview'],
  ['portfolio', 'Портфель', 'portfolio'],
  ['assets', 'Активы', 'assets'],
  ['analytics', 'Аналитика', 'analytics'],
  ['operations', 'Операции', 'operations'],
];

/** Pages outside the tabs; the way back leads to the last main tab. */
export const PLACES: readonly string[] = ['settings', 'markets', 'library', 'bot'];

/** Places of their own, without the tab bar. */
export const ENVS: readonly string[] = ['voice'];

/** A sub-page and the page it belongs to. */
const SUB = new Map<string, string>([
  ['opsall', 'operations'],
  ...['account', 'look', 'money', 'quotes', 'portfolio', 'security', 'about'].map(
    (page) => [`set-${page}`, 'settings'] as const,
  ),
  ['themes', 'set-look'],
  ...['mcap', 'fng', 'difficulty', 'etf', 'liq'].map((page) => [`mk-${page}`, 'markets'] as const),
  ['lib-read', 'library'],
  ['lib-edit', 'library'],
]);

export function parentView(id: string): string | null {
  return SUB.get(id) ?? null;
}

/** The page at the top, whose tab or side item is lit. */
export function topOf(id: string): string {
  let top = id;
  for (let step = 0; step < 5; step++) top = SUB.get(top) ?? top;
  return top;
}

type Heading = readonly [title: string, subtitle: string];
const OVERVIEW: Heading = ['Jovimar', 'Ваш капитал. Ваш контроль. Ваше будущее.'];

const TITLES = new Map<string, Heading>(
  Object.entries({
    portfolio: ['Портфель', 'Распределение активов, план и отклонения'],
    assets: ['Активы', 'Динамика всех активов · живые котировки'],
    analytics: ['Аналитика', 'Графики за выбранный период'],
    operations: ['Операции', 'Покупки, продажи и движение средств'],
    opsall: ['Все операции', 'Поиск, фильтры и группировка'],
    settings: ['Настройки', 'Оформление, курс, котировки, портфель'],
    'set-account': ['Аккаунт', 'Почта, синхронизация, устройства'],
    'set-look': ['Оформление', 'Тема, язык, масштаб'],
    'set-money': ['Валюта и курс', 'Валюты отображения и их курсы'],
    'set-quotes': ['Котировки и связь', 'Частота, маршрут, свечи'],
    'set-portfolio': ['Портфель', 'Название, категории, активы'],
    'set-security': ['Безопасность', 'Код, отпечаток, аутентификатор, сеансы'],
    'set-about': ['О приложении', 'Версия, обновления, поддержка'],
    themes: ['Кастомные темы', 'Оформление, настроение и анимация'],
    voice: ['Ruzer', 'Новости, сообщество и идеи'],
    markets: ['Рынки', 'Макроэкономика и данные рынка'],
    'mk-mcap': ['Капитализация рынка', 'Все криптовалюты и доля Bitcoin'],
    'mk-fng': ['Индекс страха и жадности', 'Настроение рынка от 0 до 100'],
    'mk-difficulty': ['Сложность сети Bitcoin', 'Майнинг: сложность, хешрейт, прогноз'],
    'mk-etf': ['Bitcoin-ETF', 'Притоки в спотовые фонды США'],
    'mk-liq': ['Ликвидации', 'Шесть крупных бирж в реальном времени'],
    library: ['Библиотека', 'Статьи команды Jovimar'],
    'lib-read': ['Библиотека', 'Статья'],
    'lib-edit': ['Статья', 'Редактор'],
    bot: ['Торговый бот', 'Бета · симулятор стратегии на истории'],
  }),
);

/** Title and subtitle, as phrases to translate. */
export function headingOf(id: string): Heading {
  return TITLES.get(id) ?? OVERVIEW;
}
