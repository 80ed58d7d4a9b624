import { describe, expect, test } from 'vitest';
import { fitChartsToTabLayout, removeChartFromTab } from './tab-layouts';
import {
  closeTab,
  listChartsRemovedByChange,
  type GetInstrumentKey,
  getNeighbourTabIdOrDiary,
  openInstrumentInTabs,
  removeUnavailableChartsAndDuplicateTabs,
} from './tab-rules';
import { parseWorkspaceState } from './parse-workspace-state';
import type { ChartCell, LayoutId, OpenInstrumentOptions, WorkspaceTab, TabRow } from './types';

/**
 * Creates a cell from a text: "BTC" is an asset, "btc" a quote of the same coin, "BTC@1D" has a timeframe, and "GONE"
 * has no chart.
 */
function cell(text: string): ChartCell {
  const [name = '', tf = '4h'] = text.split('@');
  return name === name.toUpperCase() ? { a: name, tf } : { q: { src: 'okx', sym: name, name }, tf };
}

/** Creates a tab from a text such as "2v: BTC *ETH": its layout and cells. The star marks the active cell. */
function tab(text: string, id = ''): WorkspaceTab {
  const [lay, cells = ''] = text.split(': ');
  const names = cells.split(' ');
  const act = names.findIndex((name) => name.startsWith('*'));
  return { id, lay: lay as LayoutId, cells: names.map((name) => cell(name.replace('*', ''))), act: Math.max(0, act) };
}

function written({ lay, cells, act }: WorkspaceTab): string {
  const mark = (i: number): string => (i === act && cells.length > 1 ? '*' : '');
  return `${lay}: ${cells.map(({ a, q, tf }, i) => `${mark(i)}${a ?? q?.sym}${tf === '4h' ? '' : `@${tf}`}`).join(' ')}`;
}

/** Creates a row of tabs from a text. The tabs are separated by "|", and ">" marks the current one. */
function row(text: string): TabRow {
  const parts = text.split(' | ');
  const current = parts.findIndex((part) => part.startsWith('>'));
  return {
    tabs: parts.map((part, i) => tab(part.replace('>', ''), String(i))),
    cur: current < 0 ? null : String(current),
  };
}

const shown = ({ tabs, cur }: TabRow): string =>
  tabs.map((one) => (one.id === cur ? '>' : '') + written(one)).join(' | ');
const instKey: GetInstrumentKey = ({ a, q }) => (a === 'GONE' ? null : (a ?? q?.sym.toUpperCase() ?? null));

test.each<[string, string, OpenInstrumentOptions, string, string | null]>([
  ['1: BTC', 'ETH@1D', {}, '1: BTC | >1: ETH@1D', 'tab'],
  ['1: BTC | >1: ETH', 'btc@1m', { newTab: true }, '>1: BTC | 1: ETH', 'tab'],
  ['1: BTC', 'btc@1m', { tf: true }, '>1: BTC@1m', 'tab'],
  ['1: btc@1D', 'BTC', {}, '>1: BTC@1D', 'tab'],
  ['2h: *ETH BTC | 1: BTC', 'BTC', {}, '2h: *ETH BTC | >1: BTC', 'tab'],
  ['3: *ETH btc BTC', 'BTC', {}, '>3: ETH btc *BTC', 'tab'],
  ['1: BTC | >1: ETH', 'btc', { here: true }, '>1: BTC | 1: ETH', 'tab'],
  ['1: BTC | >2h: SOL *ETH@1W', 'BTC@1m', { here: true }, '1: BTC | >2h: SOL *BTC@1W', 'cell'],
  ['2h: *BTC SOL | >1: ETH', 'BTC', { here: true }, '2h: *BTC SOL | >1: BTC', 'cell'],
  ['1: BTC', 'ETH', { here: true }, '1: BTC | >1: ETH', 'tab'],
  ['>1: BTC', 'GONE', { here: true }, '>1: BTC', null],
])('in the tabs "%s", opening %s with the options %j gives "%s"', (before, request, how, after, changed) => {
  const tabs = row(before);
  expect([openInstrumentInTabs(tabs, cell(request), how, instKey), shown(tabs)]).toEqual([changed, after]);
});

test('the seventeenth instrument replaces the oldest tab', () => {
  const tabs: TabRow = { tabs: [], cur: null };
  for (let i = 1; i <= 17; i++) openInstrumentInTabs(tabs, { a: `A${i}` }, {}, instKey);
  expect([tabs.tabs.length, shown(tabs)]).toEqual([16, expect.stringMatching(/^1: A2 .*>1: A17$/)]);
});

test.each([
  ['>4: GONE BTC *ETH SOL', '>3: BTC *ETH SOL', true],
  ['>2v: *GONE BTC', '>1: BTC', true],
  ['>3: BTC ETH *GONE', '>2h: *BTC ETH', true],
  ['1: BTC | >2h: GONE GONE@1D', '1: BTC', true],
  ['1: BTC | 2h: *BTC BTC@1D | >1: btc', '1: BTC | 2h: *BTC BTC@1D', true],
  ['>2v: BTC *ETH', '>2v: BTC *ETH', false],
])('without unavailable charts and duplicate tabs, "%s" becomes "%s"', (before, after, changed) => {
  const tabs = row(before);
  expect([removeUnavailableChartsAndDuplicateTabs(tabs, instKey), shown(tabs)]).toEqual([changed, after]);
  expect(tabs.cur === null).toBe(!after.includes('>'));
});

test.each([
  ['1: A | >1: B | 1: C', '1', '1: A | >1: C'],
  ['1: A | >1: B', '1', '>1: A'],
  ['1: A | >1: B', '0', '>1: B'],
  ['>1: A', '0', ''],
  ['>1: A', 'other', '>1: A'],
])('the tabs "%s" without the closed tab %s are "%s"', (before, id, after) => {
  const tabs = row(before);
  closeTab(tabs, id);
  expect(shown(tabs)).toBe(after);
});

test.each<[string, (tabs: TabRow) => unknown, string[]]>([
  ['1: BTC | >2h: SOL *ETH', (tabs) => openInstrumentInTabs(tabs, cell('BTC'), { here: true }, instKey), ['ETH']],
  ['1: btc | >1: ETH', (tabs) => openInstrumentInTabs(tabs, cell('BTC'), {}, instKey), []],
  ['1: BTC | >2h: SOL *ETH', (tabs) => closeTab(tabs, '1'), ['SOL', 'ETH']],
])('in "%s", a preview lists the charts that a change would remove', (before, change, gone) => {
  const tabs = row(before);
  expect(listChartsRemovedByChange(tabs, change).map(({ a }) => a)).toEqual(gone);
  expect(shown(tabs)).toBe(before);
});

test('the keys for the next and previous tab also lead to the diary', () => {
  const { tabs } = row('1: A | 1: B');
  const from = (step: 1 | -1) => [null, '0', '1'].map((cur) => getNeighbourTabIdOrDiary({ tabs, cur }, step));
  expect([from(1), from(-1)]).toEqual([
    ['0', '1', null],
    ['1', null, '0'],
  ]);
});

test.each([
  ['4: BTC', '4: *BTC BTC@1D BTC@1W BTC@M1'],
  ['3: BTC@M1', '3: *BTC@M1 BTC@Y1 BTC@1s'],
  ['2h: BTC@odd', '2h: *BTC@odd BTC@1s'],
  ['4: ETH@1W *BTC BTC@1D', '4: ETH@1W *BTC BTC@1D BTC@1W'],
  ['2h: A B C *D', '2h: A *D'],
  ['1: A B C *D', '1: D'],
  ['3: A *B C D', '3: A *B C'],
])('the tab "%s" becomes "%s" when its cells are fitted to its layout', (before, after) => {
  const one = tab(before);
  fitChartsToTabLayout(one);
  expect(written(one)).toBe(after);
});

test('charts that a smaller layout hides return with a larger one, unless they were closed or became unavailable', () => {
  const one = tab('4: A B *C GONE');
  const turn = (lay: LayoutId): string => {
    one.lay = lay;
    fitChartsToTabLayout(one);
    return written(one);
  };
  expect([turn('1'), turn('2h'), turn('4')]).toEqual(['1: C', '2h: A *C', '4: A B *C GONE']);
  turn('2v');
  openInstrumentInTabs({ tabs: [one], cur: one.id }, cell('D'), { here: true }, instKey);
  removeChartFromTab(one, 0);
  removeUnavailableChartsAndDuplicateTabs({ tabs: [one], cur: one.id }, instKey);
  expect([written(one), turn('4')]).toEqual(['1: D', '4: *D B D@1D D@1W']);
});

test.each([
  ['4: A B *C D', 1, '3: A *C D'],
  ['3: A *B C', 1, '2h: A *C'],
  ['3: A B *C', 2, '2h: A *B'],
  ['2v: *A B', 1, '1: A'],
])('the tab "%s" without cell %i becomes "%s"', (before, index, after) => {
  const one = tab(before);
  removeChartFromTab(one, index);
  expect(written(one)).toBe(after);
});

const read = (fields: object, withFavourites = false) => parseWorkspaceState({ tabs: [], ...fields }, withFavourites);

describe('the stored workspace', () => {
  test.each([
    null,
    7,
    'tabs',
    [],
    { tabs: {}, side: 'off' },
    { tabs: [null, 1, [], { cells: 1 }, { cells: [{ q: 1 }] }] },
  ])('is empty when the record is %j', (stored) =>
    expect(parseWorkspaceState(stored, false)).toEqual({
      tabs: [],
      cur: null,
      side: 'asset',
      left: false,
      trade: false,
    }),
  );

  test.each<[object, object]>([
    [{ side: 'alerts' }, { side: 'list' }],
    [
      { side: 'port', left: 1, trade: true, cur: 'x' },
      { side: 'port', left: false, trade: true, cur: null },
    ],
    [
      { portSort: 'day', portDir: 'asc', sideW: 500.4 },
      { portSort: 'dayPct', portDir: 'asc', sideW: 500 },
    ],
    [
      { portSort: 'price', portGroup: 'gain', sideW: 901 },
      { portSort: 'price', portGroup: 'gain', sideW: undefined },
    ],
    [
      { portSort: 'constructor', portGroup: 'constructor' },
      { portSort: undefined, portGroup: undefined },
    ],
  ])('is read from %j as %j', (stored, state) => expect(read(stored)).toMatchObject(state));

  test('shows the favourites instead of the asset’s panel in the desktop app', () => {
    expect(['asset', 'off'].map((side) => read({ side }, true).side)).toEqual(['list', 'off']);
  });

  test('has at most 16 tabs of 4 cells, each with its own id, and only known fields', () => {
    const q = { src: {}, sym: 'X', name: ['<b>'], alt: ['A', 1], tr: 'yes', onclick: 'x' };
    const cells = [
      { a: 'BTC', q, tf: 'T100', type: 'bars', cat: 1 },
      { a: '' },
      { q, tf: 5, type: 'line', cat: 'Фонд' },
    ];
    const stored = { id: 'same', lay: 'constructor', act: 1, cells: [...cells, ...cells, ...cells] };
    const { tabs } = read({ tabs: Array.from({ length: 20 }, () => stored) });
    const kept = [
      { a: 'BTC', tf: '1s' },
      { q: { src: '', sym: 'X', name: '', alt: ['A'] }, tf: '4h', type: 'line', cat: 'Фонд' },
    ];
    expect(tabs[0]).toEqual({ id: 'same', lay: '1', act: 0, cells: [...kept, ...kept] });
    expect(new Set(tabs.map(({ id }) => id)).size).toBe(16);
  });
});
