/** A sample diary for the developers' page /kit.html. It contains operations of every type and two stakes. */
import { state } from '../app/state';
import { engine } from '../diary/engine';
import { createEmptyDiary } from '../diary/document/document';
import { getMomentAtTimeOfDay } from '../diary/document/moments';
import type { Asset, Diary, NewOperation, Operation, OperationType } from '../diary/types';
import { store } from '../foundation/store';
import { getToday, addDays } from '../foundation/time/days';

type SampleAsset = readonly [
  id: string,
  name: string,
  cat: string,
  color: string,
  units: number,
  price: number,
  day: number,
  paid: number,
];

const CRYPTO = 'Криптовалюта';
const SHARES = 'Акции';
const GOLD = 'Золото';
const FUND = 'Валютный фонд';

const SAMPLE_ASSETS: readonly SampleAsset[] = [
  ['BTC', 'Bitcoin', CRYPTO, '#F7931A', 0.5284, 94218.4, 0.0142, 59122],
  ['ETH', 'Ethereum', CRYPTO, '#627EEA', 5.214, 3312.58, -0.0086, 3625.66],
  ['SOL', 'Solana', CRYPTO, '#8A5CF0', 61.8, 187.42, 0.0318, 120],
  ['XAUT', 'Tether Gold', GOLD, '#B8892B', 2.15, 4214.3, 0.0027, 2750],
  ['NVDA', 'NVIDIA Corporation', SHARES, '#5E9400', 48, 186.24, 0.0094, 110],
  ['SBER', 'Сбербанк России, привилегированные', SHARES, '#21A038', 2100, 3.7104, -0.0041, 3.3],
  ['LQDT', 'ВИМ — Ликвидность. Управление денежным рынком', 'Облигации', '#3A5FC8', 310000, 0.0229, 0.0004, 0.022],
  ['BNB', 'BNB', CRYPTO, '#C99400', 7.35, 871.6, 0.0061, 568.8],
  ['LKOH', 'ЛУКОЙЛ', SHARES, '#C8102E', 62, 78.41, -0.0127, 88],
  ['TON', 'Toncoin', CRYPTO, '#0088CC', 1450, 3.214, -0.0233, 5],
  ['AAPL', 'Apple Inc.', SHARES, '#6E7480', 15, 268.12, 0.0016, 193],
  ['VWCE', 'Vanguard FTSE All-World UCITS ETF', SHARES, '#8E2A2A', 21, 152.58, 0.0009, 142.86],
  ['PEPE1000000', 'A coin with a very long ticker', CRYPTO, '#3D8130', 91234567.891, 0.0000071234, 0.1241, 0.0000012],
  ['XMR', 'Monero', CRYPTO, '#FF6600', 3.2, 402.11, 0, 164],
  ['TRX', 'TRON', CRYPTO, '#EB0029', 4200, 0.2811, 0.004, 0.12],
  ['DOGE', 'Dogecoin', CRYPTO, '#BA9F33', 3100, 0.1322, -0.0512, 0.31],
  ['GAZP', 'Газпром', SHARES, '#0079C2', 600, 1.5511, 0.0011, 2.4],
  ['YDEX', 'Яндекс', SHARES, '#FC3F1D', 9, 51.2, 0.0208, 44],
  ['MSTRon', 'Strategy', SHARES, '#D9232E', 1.5, 160.2, -0.031, 340],
  ['DUST', 'Dust', CRYPTO, '', 12, 0.004, 0.5, 0.9],
];

/** The sample asset that gets no live price, so that the page can also show such an asset. */
const ASSET_WITHOUT_QUOTE = 'XMR';

function createAsset([id, name, cat, color]: SampleAsset): Asset {
  return { id, ticker: id, name, cat, color, sym: `${id}USDT`, kind: 'market', createdAt: 0, archived: false };
}

const createStablecoin = (id: string, name: string, color: string): Asset => ({
  id,
  ticker: id,
  name,
  cat: FUND,
  color,
  sym: null,
  kind: 'cash',
  createdAt: 0,
  archived: false,
});

let operationCount = 0;
function createOperation(daysAgo: number, time: string, type: OperationType, fields: Partial<NewOperation>): Operation {
  const d = addDays(getToday(), -daysAgo);
  return { id: `sample${++operationCount}`, d, t: getMomentAtTimeOfDay(d, time), time, type, ...fields };
}

function createOperationOfEachType(): Operation[] {
  return [
    createOperation(0, '14:32', 'buy', { asset: 'BTC', qty: 0.0042, price: 94100.5, fee: 0.79, fund: 'USDT' }),
    createOperation(1, '19:05', 'deposit', {
      asset: 'USDT',
      qty: 1845.2,
      price: 1,
      cur: 'RUB',
      rub: 150000,
      rubRate: 81.29,
      rubFee: 120,
    }),
    createOperation(2, '11:48', 'transfer', { asset: 'USDC', qty: 300, toAsset: 'BTC', toQty: 0.00318 }),
    createOperation(3, '09:00', 'income', { asset: 'BTC', qty: 0.0002, ex: 'okx', note: 'за приглашение друга' }),
    createOperation(4, '16:20', 'sell', {
      asset: 'BTC',
      qty: 0.001,
      price: 91200,
      fee: 0.00001,
      feeIn: 'asset',
      fund: 'USDT',
    }),
    createOperation(5, '08:15', 'withdraw', { asset: 'USDT', qty: 250, price: 1 }),
    createOperation(6, '08:16', 'loss', {
      asset: 'USDT',
      qty: 12.5,
      price: 1,
      note: 'Комиссия банка, которую никто не обещал, и длинное объяснение, почему она всё же была списана',
    }),
    createOperation(7, '12:00', 'realloc', { fromCat: CRYPTO, toCat: FUND, value: 100 }),
    createOperation(8, '12:00', 'valuation', { cat: 'Недвижимость', value: 5000, income: true }),
    createOperation(9, '12:00', 'adjust', { asset: 'USDC', value: 2400 }),
    createOperation(10, '12:00', 'compose', { cat: GOLD, parts: {} }),
    createOperation(11, '12:00', 'note', { note: 'Пересмотреть план в январе' }),
  ];
}

function createSampleDiary(assetCount: number): Diary {
  const rows = SAMPLE_ASSETS.slice(0, assetCount);
  const bought = rows.map((row) =>
    createOperation(400, '10:00', 'buy', { asset: row[0], qty: row[4], price: row[7], fund: 'ext' }),
  );
  const cash = [
    createOperation(400, '10:00', 'deposit', { asset: 'USDT', qty: 14762.4, price: 1 }),
    createOperation(400, '10:00', 'deposit', { asset: 'USDC', qty: 2396.84, price: 1 }),
  ];
  const doc = createEmptyDiary();
  const plan = [
    [CRYPTO, '#F7931A'],
    [SHARES, '#2F80FF'],
    [GOLD, '#F2C94C'],
    ['Облигации', '#7B61FF'],
  ] as const;
  doc.categories.push(...plan.map(([name, color]) => ({ name, color, plan: 0.2 })));
  doc.assets = [
    ...rows.map(createAsset),
    createStablecoin('USDT', 'Tether', '#26A17B'),
    createStablecoin('USDC', 'USD Coin', '#2775CA'),
  ];
  doc.ops = [...bought, ...cash, ...createOperationOfEachType()];
  doc.stakes = [
    { id: 's1', asset: 'BTC', qty: 0.12, apr: 4.5, term: 0, start: addDays(getToday(), -40), payout: 'D' },
    {
      id: 's2',
      asset: 'USDT',
      qty: 1000,
      apr: 12,
      term: 30,
      start: addDays(getToday(), -35),
      payout: 'N',
      every: 30,
      ex: 'bybit',
    },
  ];
  Object.assign(doc.settings, { setup: 'done', fxMode: 'cbr', fxCbr: { value: 81.3052 } });
  return doc;
}

/** Opens the sample diary and shows its amounts in the given currency. Changes to the diary aren't stored. */
export function openSampleDiary(assetCount: number, currency: string): void {
  Object.assign(store, { save: () => {} });
  const doc = engine.set(createSampleDiary(assetCount));
  doc.settings.displayCur = currency;
  for (const [id, , , , , p, ch24] of SAMPLE_ASSETS) {
    if (id !== ASSET_WITHOUT_QUOTE) state.prices[id] = { p, ch24, ts: Date.now() };
  }
  state.live = engine.liveView(state.prices);
}
