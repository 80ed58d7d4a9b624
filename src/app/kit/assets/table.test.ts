// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { engine } from '../../../diary/engine';
import { createCoin, createDiary, createOperation, USDT } from '../../../diary/fixture';
import type { AssetRow } from '../../../diary/figures/asset-rows';
import type { LiveView, PriceTable } from '../../../diary/types';
import { html, setInnerHtml } from '../../../foundation/text/markup';
import { QZ } from '../../../foundation/qz';
import { store } from '../../../foundation/store';
import { state } from '../../state';
import { renderAssetListItem } from './rows';
import {
  listSortedAssetRows,
  handleAssetSortClicks,
  scrollToChosenSort,
  getAssetSort,
  getAssetRowsIncludingSoldToday,
  renderAssetSortBar,
} from './sort';
import { calculateAssetTotals } from './table';
import { renderAssetTableOrList, renderGroupedAssets } from './block';

const PRICES: PriceTable = { BTC: { p: 110, ch24: 0.1 }, ETH: { p: 45, ch24: -0.1 } };

function media(wide: boolean): void {
  vi.stubGlobal('matchMedia', () => ({ matches: wide }));
}

/**
 * Opens a diary with one bitcoin bought at 100 dollars, ten ether bought at 50, 100 USDT, and a share without a quote.
 * Returns today's figures.
 */
function open(): LiveView {
  const doc = createDiary({
    assets: [
      USDT,
      createCoin('BTC', { name: 'Bitcoin' }),
      createCoin('ETH'),
      createCoin('SBER', { source: 'tv', tv: 'MOEX:SBER' }),
    ].map((asset) => ({ ...asset })),
    ops: [
      createOperation('2024-03-05', 'buy', { asset: 'BTC', qty: 1, price: 100, fund: 'ext' }),
      createOperation('2024-03-05', 'buy', { asset: 'ETH', qty: 10, price: 50, fund: 'ext' }),
      createOperation('2024-03-05', 'buy', { asset: 'SBER', qty: 2, price: 3, fund: 'ext' }),
      createOperation('2024-03-05', 'deposit', { asset: 'USDT', qty: 100, price: 1 }),
    ],
    stakes: [{ id: 's', asset: 'BTC', qty: 0.25, apr: 0, term: 0, start: '2024-03-05', payout: 'M' }],
  });
  engine.set(doc);
  return engine.liveView(PRICES);
}

function textOf(markup: { toString(): string }, selector: string): string[] {
  const page = document.createElement('div');
  setInnerHtml(page, markup as Parameters<typeof setInnerHtml>[1]);
  return [...page.querySelectorAll(selector)].map((element) => (element.textContent ?? '').replace(/\s+/g, ' ').trim());
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-03-06T12:00') });
  vi.spyOn(store, 'save').mockReturnValue();
  media(true);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('amounts in billions are shortened, so that tickers keep their space', () => {
  open();
  engine.addOp(createOperation('2024-03-05', 'buy', { asset: 'BTC', qty: 2e11, price: 120, fund: 'ext' }));
  const live = engine.liveView(PRICES);
  const cells = textOf(renderAssetTableOrList(listSortedAssetRows(live), live), '[data-asset=BTC] td');
  expect([cells[2], cells[6], cells[7]]).toEqual(['22 000,00B $', '−2 000,00B $', '−8,33%']);
});

it('the table shows a row for each asset, its totals, and which assets have no quote', () => {
  const live = open();
  const rows = listSortedAssetRows(live);
  const table = renderAssetTableOrList(rows, live, null, 3, calculateAssetTotals(rows, live));
  expect(textOf(table, 'thead th')).toEqual([
    'Актив',
    'Кол-во',
    'Стоимость ↓',
    'Курс',
    'Изм. за день',
    'С покупки',
    'Доля',
    '$',
    '%',
    '$',
    '%',
  ]);
  expect(textOf(table, 'tbody tr')).toHaveLength(3);
  expect(textOf(table, '[data-asset=BTC] td')).toEqual([
    '₿BTCBitcoin',
    '1',
    '110,00 $',
    '110,00 $',
    '+10,00 $',
    '+10,00%',
    '+10,00 $',
    '+10,00%',
    '16,5%',
  ]);
  expect(textOf(table, 'tfoot td')).toEqual([
    'Итог',
    '',
    '666,00 $',
    '',
    '−40,00 $',
    '−5,67%',
    '−40,00 $',
    '−5,67%',
    '100%',
  ]);
  expect(textOf(renderAssetTableOrList(rows, live), 'small')).toEqual(['Bitcoin', 'нет котировки']);
  media(false);
  expect(textOf(renderAssetTableOrList(rows, live), '[data-asset=SBER] .badge, [data-asset=USDT] .badge')).toEqual([
    'нет котировки',
  ]);
});

it('an asset whose price isn’t known yet shows dashes instead of zero', () => {
  open();
  engine.addAsset({ id: 'PLN', ticker: 'PLN', source: 'tv', tv: 'FX_IDC:PLNUSD' });
  engine.addOp(createOperation('2024-03-06', 'deposit', { asset: 'PLN', qty: 100 }));
  const live = engine.liveView(PRICES);
  const figures = textOf(renderAssetTableOrList(listSortedAssetRows(live), live), '[data-asset=PLN] td');
  expect(figures.slice(1, 4)).toEqual(['100', '—', '—']);
});

it('while today’s change is pending no asset shows one, and assets are sorted by value', () => {
  const live = open();
  Object.assign(engine.get()?.settings ?? {}, { sort: { key: 'dayPct', dir: 'desc', group: false } });
  state.catchingUp = true;
  onTestFinished(() => void (state.catchingUp = false));
  const rows = listSortedAssetRows(live, getAssetRowsIncludingSoldToday(live));
  expect(rows.map(({ id, dayAbs, dayPct }) => [id, dayAbs, dayPct])).toEqual(
    ['ETH', 'BTC', 'USDT', 'SBER'].map((id) => [id, null, null]),
  );
});

it('a share whose split isn’t entered yet is marked', () => {
  QZ.forms = { missesSplit: ({ id }) => id === 'BTC' } as typeof QZ.forms;
  const live = open();
  const rows = listSortedAssetRows(live);
  expect(textOf(renderAssetTableOrList(rows, live), '[data-asset=BTC] small')).toEqual(['сплит не учтён · Bitcoin']);
  media(false);
  expect(textOf(renderAssetTableOrList(rows, live), '[data-asset=BTC] .badge')[0]).toBe('сплит не учтён');
  delete QZ.forms;
});

describe('a list row shows what the list is sorted by', () => {
  it.each([
    ['value', '16,5%', '+10,00%'],
    ['dayAbs', '+10,00%', '+10,00 $'],
    ['gain', '+10,00%', '+10,00 $'],
    ['gainPct', '+10,00 $', '+10,00%'],
  ])('%s', (key, small, pill) => {
    const live = open();
    Object.assign(engine.get()?.settings ?? {}, { sort: { key, dir: 'desc', group: false } });
    const row = listSortedAssetRows(live).find(({ id }) => id === 'BTC') as AssetRow;
    const item = renderAssetListItem(row, live);
    expect([...textOf(item, '.row-r small'), ...textOf(item, '.pill')]).toEqual([small, pill]);
    expect([...textOf(item, '.row-t'), ...textOf(item, '.row-s')]).toEqual(['BTC0,25', '1 × 110,00 $']);
  });
});

it('only the visible layout is rendered, and the phone’s list may have other rows', () => {
  const live = open();
  const rows = listSortedAssetRows(live);
  expect(textOf(renderAssetTableOrList(rows, live), 'table, .row')).toHaveLength(1);
  media(false);
  expect(textOf(renderAssetTableOrList(rows, live, rows.slice(0, 2), 1), 'table, .row')).toHaveLength(2);
});

it('totals leave out the gain of assets without a cost, and include assets that were sold today', () => {
  const live = open();
  const row = { v: 5, cost: null, gain: null } as AssetRow;
  expect(calculateAssetTotals([row], live)).toMatchObject({
    v: 5,
    dayAbs: expect.closeTo(-40, 9),
    cost: 0,
    gain: 0,
    gainPct: null,
  });
  expect(calculateAssetTotals([row, { ...row, cost: 10, gain: -5 }], live)).toMatchObject({
    v: 10,
    cost: 10,
    gain: -5,
    gainPct: -0.5,
  });

  engine.closeDay('2024-03-05', { BTC: 100, ETH: 50, SBER: 3 });
  engine.addOp({ d: '2024-03-06', type: 'sell', asset: 'BTC', qty: 1, price: 130, fund: 'USDT' });
  const after = engine.liveView({ ETH: { p: 51 } });
  const rows = listSortedAssetRows(after, getAssetRowsIncludingSoldToday(after));
  expect(rows.map(({ id, dayAbs }) => [id, dayAbs])).toEqual([
    ['ETH', 10],
    ['USDT', 0],
    ['SBER', null],
    ['BTC', 30],
  ]);
  expect(calculateAssetTotals(rows, after)).toMatchObject({ v: 746, dayAbs: 40, dayPct: expect.closeTo(40 / 706, 9) });
  // The sold asset has a row of its own, so that the rows add up to the day's total.
  const lists = () =>
    [renderAssetTableOrList(rows, after), renderGroupedAssets([{ head: html``, rows }], after)].map((list) =>
      textOf(list, '[data-asset=BTC]').join(''),
    );
  for (const sold of lists()) expect(sold).toMatch(/BTCПозиция закрыта \+30,00 \$\+30,00%——$/);
  media(false);
  for (const sold of lists()) expect(sold).toMatch(/BTC Позиция закрыта \+30,00% \+30,00 \$$/);
});

it('a click sorts, a second one reverses the order, and the diary is saved', () => {
  open();
  const root = document.createElement('div');
  setInnerHtml(root, renderAssetSortBar(getAssetSort()));
  expect(root.querySelectorAll('[data-sort]')).toHaveLength(0);
  media(false);
  setInnerHtml(root, renderAssetSortBar(getAssetSort()));
  root.insertAdjacentHTML('beforeend', '<button data-sort="name">');
  const seen: unknown[] = [];
  handleAssetSortClicks(root, () => seen.push(Object.values(getAssetSort())));
  for (const press of ['[data-sort=gain]', '[data-sort=gain]', '[data-sort=name]', '[data-group]'])
    root.querySelector<HTMLElement>(press)?.click();
  expect(seen).toEqual([
    ['gain', 'desc', false],
    ['gain', 'asc', false],
    ['name', 'asc', false],
    ['name', 'asc', true],
  ]);
  expect(store.save).toHaveBeenCalledTimes(4);
});

it('the chosen sort button is scrolled to the middle of its row', () => {
  media(false);
  const bar = document.createElement('div');
  setInnerHtml(bar, renderAssetSortBar({ key: 'gain', dir: 'asc', group: false }));
  const row = bar.querySelector('.chips');
  const chip = bar.querySelector('.active');
  if (!row || !chip) throw new Error('no chips');
  row.getBoundingClientRect = () => new DOMRect(10, 0, 300, 40);
  chip.getBoundingClientRect = () => new DOMRect(410, 0, 100, 40);
  Object.defineProperties(row, { clientWidth: { value: 300 }, scrollWidth: { value: 300, configurable: true } });
  scrollToChosenSort(bar);
  expect(row.scrollLeft).toBe(0);
  Object.defineProperty(row, 'scrollWidth', { value: 700 });
  scrollToChosenSort(bar);
  expect(row.scrollLeft).toBe(300);
});
