/** Creates an empty diary with the default settings, in the current format version. */
import { createCashFundCategory } from './categories';
import type { Settings } from '../settings';
import type { Diary } from '../types';

/** The format version of the stored document. */
export const DIARY_SCHEMA_VERSION = 3;

function defaultSettings(): Settings {
  return {
    pollSec: 5,
    fxMode: 'bestchange',
    fxManual: 90,
    fxCbr: null,
    fxBest: null,
    fxBestMin: 5000,
    quotes: null,
    upColor: 'blue',
    displayCur: 'USD',
    curList: ['USD', 'RUB', 'BTC'],
    fiats: {},
    chartType: 'candles',
    chartTf: '1D',
    chartRange: '1M',
    returnPeriod: '1D',
    theme: 'dark',
    lang: 'ru',
    uiScale: 1,
    sort: { key: 'value', dir: 'desc', group: false },
    analyticsOrder: null,
    analyticsHidden: [],
    portfolioName: 'Основной',
    keepScreenOn: false,
    setup: 'new',
  };
}

/** Whether a diary has no assets, operations, days or stakes. */
export function isDiaryEmpty({ assets, ops, days, stakes }: Diary): boolean {
  return [assets, ops, days, stakes].every((list) => list.length === 0);
}

export function createEmptyDiary(): Diary {
  const now = Date.now();
  return {
    schema: DIARY_SCHEMA_VERSION,
    createdAt: now,
    updatedAt: now,
    settings: defaultSettings(),
    assets: [],
    categories: [createCashFundCategory()],
    subPlans: Object.create(null) as Diary['subPlans'],
    days: [],
    baseline: null,
    ops: [],
    live: null,
    importInfo: null,
    alerts: [],
    alertLog: [],
    stakes: [],
    catAlias: Object.create(null) as Diary['catAlias'],
    lastBackup: null,
  };
}
