/** The release notes of the app's versions. They contain their own translations. */

export type NotesLanguage = 'ru' | 'en' | 'zh';
/**
 * A line of a release note. `only` limits where it is shown: "android" means everywhere except in the Windows program,
 * and "windows" means in the Windows program and on wide screens.
 */
export type ReleaseNoteLine = readonly [icon: string, text: string, only?: 'android' | 'windows'];
/**
 * The title comes first in the tuple, then its points. Unlike a short line, a point has no icon
 * and no `only`, so the text of a full note can't be limited to one platform: a point that
 * concerns only some devices has to say so in words, as the point on alerts does with "In a
 * browser".
 */
type Section = readonly [title: string, points: readonly string[]];

/**
 * The notes are kept with the newest first, and code outside this module relies on that order.
 * `findUnseenReleaseNote` takes the first note whose version isn't above the installed one. With
 * 5.2.0, 5.1.0 and 5.0.0 in the list and 5.1.0 installed, it passes over 5.2.0 and returns 5.1.0;
 * in ascending order it would stop at 5.0.0. `collectReleaseNoteLines` also keeps the order of the
 * list for skipped versions, so when it cuts the result to 12 lines, the lines of the oldest
 * versions go first.
 */
export interface ReleaseNote {
  /**
   * The version is the key of a note and must be unique, because every search stops at the first
   * match. It is used in two ways: `select-notes.ts` passes it to `compareVersions`, while
   * `findReleaseNote` compares the strings exactly.
   */
  v: string;
  /**
   * The date, written as year, month and day. It plays no part in the choice of a note after an
   * update, which goes by `v` alone, so changing the date neither reorders the notes nor shows one
   * again.
   */
  d: string;
  /** The short note, shown once after the update. */
  short?: Partial<Record<NotesLanguage, readonly ReleaseNoteLine[]>>;
  /**
   * The object is required, but each language in it is optional, so `full[lang]` can be undefined
   * and a reader has to handle that. The same holds for `short`, which can also be absent as a
   * whole: `listShortLines` then gives an empty list and doesn't fall back to another language.
   */
  full: Partial<Record<NotesLanguage, readonly Section[]>>;
}

// Not translated: each note contains its own text for every language in which it is available.
export const RELEASE_NOTES: readonly [ReleaseNote, ...ReleaseNote[]] = [
  {
    v: '5.0.0',
    d: '2026-12-26',
    short: {
      ru: [
        ['portfolio', 'Несколько портфелей и все операции по ним — в одном дневнике'],
        ['refresh', 'Стоимость по живым ценам; дни закрываются и награды стейкинга начисляются сами'],
        ['candles', 'Графики с индикаторами и рисованием'],
        ['analytics', 'Аналитика: доход по периодам и сравнение с биткоином'],
        ['bell', 'Оповещения о ценах, резких движениях и стоимости портфеля'],
        ['globe', 'Рынки: капитализация, страх и жадность, майнинг, ETF, ликвидации'],
        ['coins', 'Портфель в долларах, биткоине и 44 валютах стран, на восемнадцати языках'],
        ['palette', 'Живые темы: день портфеля как погода'],
        ['excel', 'Резервные копии и экспорт в Excel'],
        ['wallet', 'Портфель по адресу кошелька, а в приложениях — по ключу OKX или Binance'],
        ['cloud', 'Аккаунт: зашифрованная копия дневника на всех устройствах'],
        ['users', 'Ruzer: новости, посты и идеи участников, ответы и реакции'],
      ],
      en: [
        ['portfolio', 'Several portfolios and every operation on them, in one diary'],
        ['refresh', 'Value at live prices; days close and staking rewards accrue automatically'],
        ['candles', 'Charts with indicators and drawing tools'],
        ['analytics', 'Analytics: profit by period and a comparison with bitcoin'],
        ['bell', 'Alerts on prices, sharp moves and the portfolio’s value'],
        ['globe', 'Markets: market cap, fear and greed, mining, ETFs, liquidations'],
        ['coins', 'Your portfolio in dollars, bitcoin and 44 national currencies, in eighteen languages'],
        ['palette', 'Living themes: your portfolio’s day as weather'],
        ['excel', 'Backups and export to Excel'],
        ['wallet', 'A portfolio by a wallet address, and in the apps by an OKX or Binance key'],
        ['cloud', 'An account: an encrypted copy of the diary on all your devices'],
        ['users', 'Voice: news, members’ posts and ideas, replies and reactions'],
      ],
      zh: [
        ['portfolio', '多个投资组合及其全部交易记录，尽在一本日记'],
        ['refresh', '按实时价格估值，每日自动结算，质押奖励自动计入'],
        ['candles', '带指标和绘图工具的图表'],
        ['analytics', '分析：各时段收益及与比特币的对比'],
        ['bell', '价格、剧烈波动和投资组合价值提醒'],
        ['globe', '市场：总市值、恐惧与贪婪、挖矿、ETF、爆仓'],
        ['coins', '以美元、比特币和 44 种国家货币查看投资组合，支持十八种界面语言'],
        ['palette', '动态主题：把投资组合的一天化作天气'],
        ['excel', '备份与导出到 Excel'],
        ['wallet', '按钱包地址建立投资组合，在应用中还可使用 OKX 或 Binance 密钥'],
        ['cloud', '账户：日记的加密副本同步到所有设备'],
        ['users', '「声音」：新闻、成员的帖子和想法、回复与表情回应'],
      ],
    },
    full: {
      ru: [
        [
          '5.0.0',
          [
            'Первый выпуск Jovimar. Дневник хранится на вашем устройстве.',
            'Покупки, продажи, конвертации, пополнения, выводы, доходы и убытки — в нескольких портфелях; общий портфель складывает их вместе.',
            'Цены криптовалют — среднее девяти бирж; акции, индексы и сырьё — от TradingView и Yahoo Finance.',
            'Каждый день закрывается сам, и доходность считается отдельно от пополнений и выводов.',
            'Графики портфеля и активов: свечи, индикаторы, линии и фигуры.',
            'Категории и план структуры: видно, насколько доли отошли от плана.',
            'Аналитика: стоимость и доход по периодам, внесённые деньги, динамика активов и сравнение с биткоином.',
            'Стейкинг: награды начисляются сами по условиям, которые вы указали; калькулятор показывает их заранее.',
            'Оповещения о цене, резком движении, стоимости портфеля, отклонении от плана и итогах дня. В браузере они работают, пока вкладка открыта и видна.',
            'Рынки: капитализация и сто крупнейших монет, индекс страха и жадности, сложность майнинга, потоки биткоин-ETF и ликвидации.',
            'Валюты стран считаются по курсу центрального банка, обменников BestChange или по вашему собственному.',
            'Резервная копия всех портфелей одним файлом и восстановление из неё.',
            'На компьютере графики открываются вкладками, до четырёх в каждой, с поиском инструментов и боковой панелью.',
            'Демотрейдинг на живых ценах, симулятор торговли на истории и два бота — без настоящих денег.',
            'Карточка продажи: картинка в стиле темы, которую можно сохранить или отправить. Суммы на ней — только по вашему выбору.',
            'Выгрузка любого периода в книгу Excel с графиками.',
            'Сообщество Ruzer: новости, посты и идеи с фото, обсуждения, реакции и профили с рангами.',
          ],
        ],
      ],
      en: [
        [
          '5.0.0',
          [
            'The first release of Jovimar. The diary is kept on your device.',
            'Purchases, sales, conversions, deposits, withdrawals, income and losses, in several portfolios; a combined portfolio adds them up.',
            'Crypto prices are the average of nine exchanges; shares, indices and commodities come from TradingView and Yahoo Finance.',
            'Every day closes automatically, and the return is counted apart from deposits and withdrawals.',
            'Charts of the portfolio and its assets: candles, indicators, lines and shapes.',
            'Categories and an allocation plan: see how far each share has drifted from it.',
            'Analytics: value and profit by period, the money put in, how each asset has moved, and a comparison with bitcoin.',
            'Staking: rewards accrue automatically on the terms you enter; a calculator shows them in advance.',
            'Alerts on a price, a sharp move, the portfolio’s value, a drift from the plan and the day’s result. In a browser they work while a tab is open and in sight.',
            'Markets: market cap and the hundred largest coins, the Fear & Greed Index, mining difficulty, Bitcoin ETF flows and liquidations.',
            'National currencies are counted at the central bank’s rate, at that of BestChange’s exchangers, or at your own.',
            'A backup of all portfolios in one file, and a restore from it.',
            'On a computer charts open as tabs, up to four in each, with a search of instruments and a side panel.',
            'Paper trading at live prices, a trading simulator on history and two bots, all without real money.',
            'A card for a sale: a picture in the theme’s scene, to save or share. It shows sums only if you choose so.',
            'Any period as an Excel workbook with charts.',
            'The Voice community: news, posts and ideas with photos, discussions, reactions and profiles with ranks.',
          ],
        ],
      ],
      zh: [
        [
          '5.0.0',
          [
            'Jovimar 的首个版本。日记保存在您的设备上。',
            '在多个投资组合中记录买入、卖出、兑换、充值、提现、收益和亏损；汇总组合可将它们合并计算。',
            '加密货币价格取九家交易所的平均值；股票、指数和大宗商品来自 TradingView 和 Yahoo Finance。',
            '每日自动结算，收益率不受充值和提现影响。',
            '投资组合和资产的图表：K 线、指标、线条和图形。',
            '类别与配置计划：各项占比偏离计划多少，一目了然。',
            '分析：各时段的价值与收益、投入的资金、各资产的表现，以及与比特币的对比。',
            '质押：奖励按您填写的条件自动计入；计算器可提前估算。',
            '价格、剧烈波动、投资组合价值、偏离计划和每日总结提醒。在浏览器中，标签页打开且可见时提醒才会生效。',
            '市场：总市值与前一百名币种、恐惧与贪婪指数、挖矿难度、比特币 ETF 资金流向和爆仓数据。',
            '国家货币按中央银行汇率、BestChange 兑换商汇率或您自己的汇率计算。',
            '一个文件即可备份全部投资组合，并可从中恢复。',
            '在电脑上，图表以标签页打开，每页最多四个，并带有品种搜索和侧边栏。',
            '按实时价格模拟交易、历史行情交易模拟器和两个机器人，均不涉及真实资金。',
            '卖出卡片：主题场景风格的图片，可保存或分享；金额仅在您勾选后显示。',
            '任意时段均可导出为带图表的 Excel 工作簿。',
            '「声音」社区：新闻、带图片的帖子和想法、讨论、表情回应以及带等级的个人资料。',
          ],
        ],
      ],
    },
  },
];

/**
 * Goes by position and compares no versions, so a new note has to be added at the front of the
 * list. The result also doesn't depend on the installed version, unlike that of
 * `findUnseenReleaseNote`. It is the shared object from the list and not a copy, so a caller that
 * changed its fields would change them for everyone.
 */
export function getLatestReleaseNote(): ReleaseNote {
  // No check for undefined is needed: the type of `RELEASE_NOTES` demands a first element, so
  // emptying the list would be a type error here and not a failure at run time.
  return RELEASE_NOTES[0];
}

/**
 * Finds a note only by exactly the same string: "5.0.0" finds the first note, but "5.0" and
 * "v5.0.0" give null. An undefined `version` also gives null, since every note has a string in
 * `v`, so callers can pass a version that may be missing without checking it first.
 */
export function findReleaseNote(version: string | undefined): ReleaseNote | null {
  // `find` gives undefined when nothing matches, and `??` turns that into the null that the return
  // type promises. A note that was found is an object, so it is never replaced.
  return RELEASE_NOTES.find(({ v }) => v === version) ?? null;
}
