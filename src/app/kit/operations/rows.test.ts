import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { engine } from '../../../diary/engine';
import { createClosedDay, createCoin, createDiary, createOperation, USDT } from '../../../diary/fixture';
import { getPortfolioRegistry } from '../../../diary/registry/portfolio-registry';
import type { NewOperation, OperationType, Stake } from '../../../diary/types';
import { state } from '../../state';
import { listDepositCurrencies, getFiatDeposits } from '../fiat-deposits';
import { type JournalRecord, listRecentOperations } from './journal';
import { getOperationAmount } from './amounts';
import { renderTypeFilterOptions } from './filter';
import { renderOperationRow } from './rows';
import { getOperationColor } from './styles';
import { renderPagination } from '../pager';

const DAY = '2024-03-04';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-03-06T12:00') });
  const doc = createDiary({
    ops: [createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 1000, price: 1 })],
    days: [createClosedDay(DAY, { BTC: 50_000, ETH: 2000 })],
  });
  Object.assign(doc.settings, { fxMode: 'cbr', fxCbr: { value: 80, ts: Date.now() }, curList: ['USD', 'RUB', 'EUR'] });
  engine.set(doc);
  state.prices['BTC'] = { p: 60_000 };
});
afterEach(() => {
  vi.useRealTimers();
  delete state.prices['BTC'];
});

/** Returns the texts of an operation's row: the title, badge, details and amounts. */
function read(record: JournalRecord, withDate = false): string[] {
  const text = String(renderOperationRow(record, withDate)).replaceAll('\u00a0', ' ').replace(/\s+/g, ' ');
  return text
    .replaceAll('<i class="dot"> ·</i><i class="dot-gap"> </i>', ' · ')
    .replace(/<\/?(?:svg|path|button)[^>]*>/g, '')
    .split(/<[^>]*>/)
    .map((part) => part.trim())
    .filter(Boolean);
}

function typed(type: OperationType, fields: Partial<NewOperation>): JournalRecord {
  return createOperation(DAY, type, { time: '09:05', ...fields });
}

it('an operation with the display currency itself shows its amount unchanged, whatever the exchange rate was', () => {
  const doc = engine.get();
  doc?.assets.push(createCoin('RUB', { source: 'tv', tv: 'FX_IDC:RUBUSD', cur: 'USD', sym: null }));
  Object.assign(doc?.settings ?? {}, { displayCur: 'RUB' });
  engine.rebuild();
  const moved = { asset: 'RUB', qty: 500_000, price: 1 / 79, cat: 'BTC' };
  const row = (type: OperationType, fields = {}) => read(typed(type, { ...moved, ...fields })).slice(1, 3);
  expect([row('deposit'), row('withdraw'), row('buy', { fee: 1 })]).toEqual([
    ['09:05 · 500 000 RUB × 1,00 ₽ · в «BTC»', '+500 000 ₽'],
    ['09:05 · 500 000 RUB × 1,00 ₽ · в «BTC»', '−500 000 ₽'],
    ['09:05 · 500 000 RUB × 1,00 ₽ · комиссия 79,00 ₽ · в «BTC»', '500 079 ₽'],
  ]);
});

it('interest in the display currency shows the paid amount, whatever the exchange rate is now', () => {
  const doc = engine.get();
  doc?.assets.push(createCoin('RUB', { source: 'tv', tv: 'FX_IDC:RUBUSD', cur: 'USD', sym: null }));
  Object.assign(doc?.settings ?? {}, { displayCur: 'RUB' });
  engine.rebuild();
  state.prices['RUB'] = { p: 1 / 80 };
  const stake = {
    id: 's',
    asset: 'RUB',
    qty: 365_000,
    apr: 10,
    term: 2,
    start: '2024-03-02',
    payout: 'D',
    createdAt: 0,
  };
  engine.get()?.stakes.push(stake as Stake);
  const rows = [DAY, '2024-03-06'].map((d) => read(createOperation(d, 'income', { asset: 'RUB', qty: 5000 })));
  expect(rows.map((row) => row.at(-1))).toEqual(['+5 000,00 ₽', '+5 000,00 ₽']);
  expect(read(listRecentOperations(1)[0] as JournalRecord).at(-2)).toBe('+200,00 ₽');
  delete state.prices['RUB'];
});

describe('an operation’s row shows', () => {
  it.each<[OperationType, Partial<NewOperation>, ...string[]]>([
    [
      'buy',
      { asset: 'BTC', qty: 2, price: 100, fee: 1, fund: 'USDT', ex: 'okx', cat: 'Альта' },
      'Покупка BTC',
      '09:05 · 2 BTC × 100,00 $ · комиссия 1,00 $ · из USDT · OKX · в «Альта»',
      '201,00 $',
      '+2 BTC',
    ],
    [
      'buy',
      { asset: 'BTC', qty: 2, price: 100, fee: 0.01, feeIn: 'asset', fund: 'ext' },
      'Покупка BTC',
      '09:05 · 2 BTC × 100,00 $ · комиссия 0,01 BTC · внешние средства',
      '200,00 $',
      '+1,99 BTC',
    ],
    [
      'sell',
      { asset: 'BTC', qty: 2, price: 100, fee: 0.5, feeIn: 'asset', fund: 'ext' },
      'Продажа BTC',
      '09:05 · 2 BTC × 100,00 $ · комиссия 0,5 BTC · вывод',
      '200,00 $',
      '−2,5 BTC',
    ],
    ['deposit', { asset: 'USDT', qty: 10, price: 1 }, 'Пополнение USDT', '09:05 · 10 USDT', '+10,00 $'],
    [
      'deposit',
      { asset: 'USDT', qty: 10, price: 1, cur: 'RUB', rub: 1000, rubRate: 100, rubFee: 5, note: 'Подарок' },
      'Пополнение USDT',
      '09:05 · 10 USDT · за 1 000,00 ₽ по 100,00 ₽ · комиссия 5,00 ₽ · Подарок',
      '+10,00 $',
    ],
    ['withdraw', { asset: 'BTC', qty: 1, price: 200 }, 'Вывод BTC', '09:05 · 1 BTC × 200,00 $', '−200,00 $'],
    ['withdraw', { asset: 'BTC', qty: 0.5 }, 'Вывод BTC', '09:05 · 0,5 BTC', '−25 000,00 $'],
    ['transfer', { asset: 'BTC', qty: 1, toAsset: 'ETH', toQty: 20 }, 'Конвертация BTC → ETH', '09:05 · 1 BTC → 20'],
    [
      'realloc',
      { fromCat: 'BTC', toCat: 'Валютный фонд', value: 50 },
      'BTC → Валютный фонд',
      '09:05 · Перераспределено 50,00 $',
    ],
    ['realloc', { fromCat: 'BTC', toCat: 'ETH', asset: 'BTC', qty: 1 }, 'BTC → ETH', '09:05 · 1 BTC'],
    // An income without a price is valued at the price of its day, whatever the asset costs now.
    ['income', { asset: 'BTC', qty: 0.5 }, 'Доход BTC', '09:05 · 0,5 BTC', '+25 000,00 $'],
    ['income', { asset: 'ETH', qty: 1 }, 'Доход ETH', '09:05 · 1 ETH', '+2 000,00 $'],
    ['income', { asset: 'GONE', qty: 1 }, 'Доход GONE', '09:05 · 1', '0,00 $'],
    ['loss', { asset: 'USDT', qty: 3 }, 'Убыток USDT', '09:05 · 3 USDT', '−3,00 $'],
    [
      'valuation',
      { cat: 'ETH', value: 70, income: true },
      'Оценка: ETH',
      '09:05 · Новая стоимость 70,00 $ · разница — доход',
    ],
    ['compose', { cat: 'ETH', parts: { ETH: 2, GONE: 1 } }, 'Состав: ETH', '09:05 · 2 ETH, 1 GONE'],
    ['compose', { cat: 'ETH' }, 'Состав: ETH', '09:05 · Активов нет'],
    ['adjust', { asset: 'BTC', value: 1.5 }, 'Корректировка BTC', '09:05 · Новое количество 1,5'],
    [
      'note',
      { note: '<b>"Купить & держать"</b>' },
      'Заметка',
      '09:05 · &lt;b&gt;&quot;Купить &amp; держать&quot;&lt;/b&gt;',
    ],
  ])('%s %j', (type, fields, ...text) => expect(read(typed(type, fields))).toEqual(text));

  it.each([
    [1400, '+400 USDT'],
    [999.5, '−0,5 USDT'],
  ])('the difference first for a correction to %d', (value, difference) => {
    const found = createOperation(DAY, 'adjust', { asset: 'USDT', value, time: '09:05' });
    engine.get()?.ops.push(found);
    engine.replay();
    expect(read(found)[1]).toMatch(`09:05 · ${difference} · Новое количество `);
  });

  it('the details of a finished and of a changed stake', () => {
    const stake = { asset: 'BTC', ex: 'okx', stake: 's1', gen: true, d: DAY, t: 0, time: '10:00' } as const;
    const end = {
      ...stake,
      id: 'e',
      type: 'stake-end',
      qty: 1.1,
      deposit: 1,
      earned: 0.1,
      apr: 4.5,
      term: 30,
      start: '2023-12-03',
      early: true,
      compound: false,
      payout: 'D',
      pays: 30,
    } as const;
    expect(read(end, true)).toEqual([
      'Стейкинг BTC завершён',
      '4 мар, 10:00 · 1 BTC · 4,50% · 03.12.2023 — 4 мар · 30 дн. · досрочно · OKX',
      '+5 000,00 $',
      '+0,1 BTC',
    ]);
    expect(read({ ...end, term: 0 }, true)[1]).toBe('4 мар, 10:00 · 1 BTC · 4,50% · 03.12.2023 — 4 мар · OKX');
    expect(String(renderOperationRow(end))).toContain('data-stakeend="s1"');
    expect(read({ ...stake, id: 'c', type: 'stake-change', ch: [], fix: false, auto: true })).toEqual([
      'Стейкинг BTC: изменение',
      '10:00 · новая ставка биржи',
    ]);
  });
});

it('a purchase of bitcoin tells its price in dollars, also while amounts are shown in bitcoin', () => {
  Object.assign(engine.get()?.settings ?? {}, { displayCur: 'BTC', curList: ['USD', 'BTC'] });
  const bought = typed('buy', { asset: 'BTC', qty: 2, price: 45_000, fund: 'ext' });
  expect(read(bought).slice(1, 3)).toEqual(['09:05 · 2 BTC × 45 000,00 $ · внешние средства', '2,0000 ₿']);
});

it('an amount is converted at its day’s exchange rate, and a deposit paid in the display currency shows what was paid', () => {
  const deposit = typed('deposit', { asset: 'USDT', qty: 10, price: 1, cur: 'RUB', rub: 1234, rubRate: 123.4 });
  const settings = engine.get()?.settings;
  Object.assign(settings ?? {}, { displayCur: 'RUB' });
  expect(read(deposit).at(-1)).toBe('+1 234,00 ₽');
  expect(read(typed('deposit', { asset: 'USDT', qty: 10, price: 1 })).at(-1)).toBe('+992,50 ₽');
  expect(read(createOperation('2024-03-06', 'deposit', { asset: 'USDT', qty: 10, price: 1 })).at(-1)).toBe('+800,00 ₽');
  expect(getOperationAmount(deposit)).toEqual({ v: 10, cls: 'pos' });
});

it('operations from before the imported report are marked, notes aren’t', () => {
  const doc = createDiary({ baseline: { d: DAY, q: {}, alloc: {}, flow: 0 } });
  engine.set(doc);
  expect(read(typed('deposit', { asset: 'USDT', qty: 1 }))).toContain('в истории Excel');
  expect(read(typed('note', { note: 'a' }))).not.toContain('в истории Excel');
  expect(read(createOperation('2024-03-05', 'deposit', { asset: 'USDT', qty: 1 }))).not.toContain('в истории Excel');
});

it('the latest operations leave out imported ones and start with the newest', () => {
  const ops = [
    createOperation(DAY, 'note', { id: 'early', time: '08:00' }),
    createOperation('2024-03-01', 'note', { id: 'old' }),
    createOperation(DAY, 'note', { id: 'late', time: '20:00' }),
    createOperation('2024-03-05', 'note', { id: 'excel', imported: true }),
  ];
  const stakes = [
    { id: 's', asset: 'BTC', qty: 1, apr: 5, term: 2, start: '2024-03-03', payout: 'D', createdAt: Date.now() },
  ];
  engine.set(createDiary({ ops, stakes }));
  expect(listRecentOperations(3).map(({ id }) => id)).toEqual(['stkend-s', 'late', 'early']);
  engine.addOp({ d: '2024-03-06', type: 'note', id: 'new' });
  expect(listRecentOperations(1)[0]?.id).toBe('new');
});

it('an unknown type has the colour of a note', () => {
  expect([getOperationColor('buy'), getOperationColor('new-asset'), getOperationColor('constructor')]).toEqual([
    '#2F80FF',
    '#2F80FF',
    '#8FA1C4',
  ]);
});

it('the filter offers the types that exist, and the chosen one', () => {
  const records = [{ type: 'buy' }, { type: 'stake-end' }, { type: 'stake-change' }];
  const options = String(renderTypeFilterOptions(records, 'note')).match(/value="[^>]*>[^<]*/g);
  expect(options).toEqual([
    'value="all" >Все операции (3)',
    'value="buy" >Покупки (1)',
    'value="stake" >Стейкинг (2)',
    'value="note" selected>Заметки (0)',
  ]);
  expect(String(renderTypeFilterOptions(records))).toContain('value="all" selected');
});

it.each([
  [3, 12, '1 … 3 [4] 5 … 12'],
  [2, 12, '1 2 [3] 4 … 12'],
  [0, 2, '[1] 2'],
  [11, 12, '1 … 11 [12]'],
])('a pager on page %i of %i shows %s', (page, pages, shown) => {
  const text = String(renderPagination(page, pages, pages * 10 - 3, 10));
  const numbers = [...text.matchAll(/(class="on"[^>]*)?>(\d+|…)</g)].map(([, on, label]) =>
    on ? `[${label}]` : label,
  );
  expect(numbers.join(' ')).toBe(shown);
  expect(text).toContain(`${page * 10 + 1}–${Math.min(page * 10 + 10, pages * 10 - 3)} из`);
  expect(String(renderPagination(0, 1, 5, 10))).toBe('');
});

it('the result of deposits in rubles is split into the effects of exchange rate and price', () => {
  const paid = { cur: 'RUB', price: 50_000, asset: 'BTC' };
  engine.set(
    createDiary({
      assets: [USDT, createCoin('BTC')],
      ops: [
        createOperation('2024-03-01', 'deposit', { ...paid, qty: 0.1, rub: 450_000, rubFee: 100 }),
        createOperation('2024-03-02', 'deposit', { ...paid, qty: 0.1, rub: 500_000 }),
        createOperation('2024-03-02', 'deposit', { ...paid, qty: 0.1, rub: 20, cur: 'EUR' }),
        createOperation('2024-03-02', 'deposit', { ...paid, qty: 0, rub: 20, cur: 'KZT' }),
      ],
    }),
  );
  Object.assign(engine.get()?.settings ?? {}, {
    fxMode: 'cbr',
    fxCbr: { value: 80, ts: Date.now() },
    curList: ['USD', 'RUB', 'EUR'],
    displayCur: 'EUR',
  });
  const { rows, ...sums } = getFiatDeposits();
  expect(rows.map(({ op: { d }, rate, total }) => [d, rate, total])).toEqual([
    ['2024-03-02', 100, -20_000],
    ['2024-03-01', 90, 30_000],
  ]);
  expect(sums).toEqual({
    n: 2,
    cur: 'RUB',
    fx: 80,
    rub: 950_000,
    fee: 100,
    usd0: 10_000,
    usdNow: 12_000,
    rubNow: 960_000,
    fxPart: -150_000,
    pricePart: 160_000,
    total: 10_000,
    avgRate: 95,
    pct: 10_000 / 950_000,
  });
  expect(listDepositCurrencies()).toEqual(['EUR', 'RUB']);

  // A deposit of rubles that are held as an asset isn't counted, because nothing was bought with them.
  engine.get()?.assets.push(createCoin('RUB', { source: 'tv', tv: 'FX_IDC:RUBUSD', cur: 'USD', sym: null }));
  engine.addOp(
    createOperation('2024-03-03', 'deposit', { asset: 'RUB', qty: 8000, price: 1 / 90, cur: 'RUB', rub: 8000 }),
  );
  expect(getFiatDeposits()).toMatchObject(sums);
  // A deposit without a price is valued at the closing price of its day.
  engine.closeDay('2024-03-04', { BTC: 40_000 }, { src: 'auto', fx: 80 });
  engine.addOp(createOperation('2024-03-04', 'deposit', { asset: 'BTC', qty: 0.1, cur: 'RUB', rub: 320_000 }));
  expect(getFiatDeposits().rows[0]).toMatchObject({ usd0: 4000, rate: 80 });
  expect(getFiatDeposits('EUR')).toMatchObject({ n: 1, fx: 0, rubNow: 0, total: -20 });
  // A share split changes nothing: there are ten times as many units at a tenth of the price.
  const before = getFiatDeposits();
  engine.addOp(createOperation('2024-03-05', 'adjust', { asset: 'BTC', value: 4, times: 10 }));
  state.prices['BTC'] = { p: 6000 };
  expect(getFiatDeposits()).toEqual(before);
  // Without a quote, the last closing price of 40,000 dollars counts, and not the price that was paid.
  delete state.prices['BTC'];
  expect(getFiatDeposits()).toMatchObject({ usdNow: 0.3 * 40_000 });
});

it('the rows of a combined portfolio don’t repeat the exchange of a linked account', () => {
  getPortfolioRegistry().list.push({ id: 'linked', name: 'OKX', created: 0, kind: 'api', ex: 'okx' });
  const deposits = ['okx', 'binance'].map((ex) =>
    typed('deposit', { asset: 'USDT', qty: 10, price: 1, ex, pf: 'linked' }),
  );
  expect(deposits.map((op) => read(op)[1])).toEqual(['09:05 · 10 USDT', '09:05 · 10 USDT · Binance']);
});
