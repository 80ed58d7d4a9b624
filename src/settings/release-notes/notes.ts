/** What each release brought, newest first. The notes carry their three languages themselves. */

export type NotesLanguage = 'ru' | 'en' | 'zh';
/** The mark says that the line is true only of the Android app, or only of a computer. */
export type Line = readonly [icon: string, text: string, only?: 'android' | 'windows'];
type Section = readonly [title: string, points: readonly string[]];

export interface ReleaseNote {
  v: string;
  d: string;
  /** Shown once after the update. */
  short?: Partial<Record<NotesLanguage, readonly Line[]>>;
  full: Partial<Record<NotesLanguage, readonly Section[]>>;
}

// As written
export const NOTES: readonly [ReleaseNote, ...ReleaseNote[]] = [
  {
    v: '5.0.0',
    d: '2026-12-26',
    short: {
      ru: [
        ['portfolio', 'Несколько портфелей и все операции по ним — в одном дневнике'],
        ['refresh', 'Стоимость по живым ценам; дни закрываются сами'],
        ['candles', 'Графики с индикаторами и рисованием'],
        ['coins', 'Портфель в долларах, биткоине и 44 валютах стран'],
        ['excel', 'Резервные копии и экспорт в Excel'],
      ],
      en: [
        ['portfolio', 'Several portfolios and every operation on them, in one diary'],
        ['refresh', 'Value at live prices; days close by themselves'],
        ['candles', 'Charts with indicators and drawing tools'],
        ['coins', 'Your portfolio in dollars, bitcoin and 44 national currencies'],
        ['excel', 'Backups and export to Excel'],
      ],
      zh: [
        ['portfolio', '多个投资组合及其全部操作，尽在一本日记'],
        ['refresh', '按实时价格估值，每日自动结算'],
        ['candles', '带指标和绘图工具的图表'],
        ['coins', '以美元、比特币和 44 种国家货币查看投资组合'],
        ['excel', '备份与导出到 Excel'],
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
            'Валюты стран считаются по курсу центрального банка или по вашему собственному.',
            'Резервная копия одним файлом и выгрузка любого периода в Excel.',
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
            'Every day closes by itself, and the return is counted apart from deposits and withdrawals.',
            'Charts of the portfolio and its assets: candles, indicators, lines and shapes.',
            'National currencies are counted at the central bank’s rate or at your own.',
            'A backup in one file, and any period as an Excel workbook.',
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
            '国家货币按中央银行汇率或您自己的汇率计算。',
            '一个文件即可备份，任意时段均可导出为 Excel。',
          ],
        ],
      ],
    },
  },
];

export function latest(): ReleaseNote {
  return NOTES[0];
}

export function note(version: string | undefined): ReleaseNote | null {
  return NOTES.find(({ v }) => v === version) ?? null;
}
