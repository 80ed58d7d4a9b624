// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary, createOperation } from '../../diary/fixture';
import { emit } from '../../foundation/bus';
import type { Asset } from '../../diary/types';
import { addDays, getToday } from '../../foundation/time/days';
import { sleep } from '../../foundation/time/waiting';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { ex, type Ticker24Hours } from '../../market/ex';
import { AssetEditor } from './asset-editor';
import { updateAsset } from './save-asset';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));
// The day doesn't change between two steps of a test.
vi.useFakeTimers({ toFake: ['Date'] });

it.each([
  ['waits for the current price, since the list of pairs may be old', null, true, 102],
  ['doesn’t wait if the price was typed', 99, false, 99],
])('adding a new coin with a purchase %s', async (_, typed, waits, price) => {
  engine.set(createDiary());
  const answers: ((quote: Ticker24Hours) => void)[] = [];
  vi.spyOn(ex, 'ticker24').mockImplementation(() => new Promise((done) => void answers.push(done)));
  const element = document.body.appendChild(document.createElement('div'));
  const asset = { kind: 'market', source: 'aggregate', cat: 'ETH', color: '#000000' } as const;
  const editor = new AssetEditor(element, asset, true, true, { close() {} });
  editor.pickInstrument({ kind: 'pair', pair: { sym: 'SOLUSDT', base: 'SOL', p: 100, stock: false } });
  editor.operationFormValues.setAmount('qty', 2);
  if (typed) editor.operationFormValues.setAmount('price', typed);
  editor.draw();
  const button = document.createElement('button');
  const adding = editor.saveWithCurrentPrice({ closed: false, close() {} } as Sheet, button);
  expect([button.disabled, engine.get()?.ops.length]).toEqual(waits ? [true, 0] : [false, 1]);
  answers[0]?.({ sym: 'SOLUSDT', p: 102, open: null, ch24: null });
  await adding;
  expect(engine.get()?.ops).toMatchObject([{ qty: 2, price }]);
});

it('a price that is typed before a coin is selected stays, but not for the next coin', () => {
  vi.spyOn(ex, 'ticker24').mockRejectedValue(new Error('silent'));
  engine.set(createDiary());
  const asset = { kind: 'market', source: 'aggregate', color: '#000000' } as const;
  const editor = new AssetEditor(document.createElement('div'), asset, true, true, { close() {} });
  const priceOf = (base: string) => {
    editor.pickInstrument({ kind: 'pair', pair: { sym: `${base}USDT`, base, p: 100, stock: false } });
    return editor.operationFormValues.typed.price;
  };
  editor.operationFormValues.setAmount('price', 99);
  expect(priceOf('SOL')).toBe(99);
  // Looking among the shares in between discards the selected coin.
  editor.chooseMarket('listed');
  editor.chooseMarket('crypto');
  expect(priceOf('XRP')).toBe(100);
});

it('a search that failed without a connection is repeated when there is one', async () => {
  engine.set(createDiary());
  const symbols = vi.spyOn(ex, 'symbols').mockResolvedValue([]);
  const asset = { kind: 'market', source: 'aggregate', color: '#000000' } as const;
  const editor = new AssetEditor(document.createElement('div'), asset, true, true, { close() {} });
  editor.search.setQuery('SOL');
  await vi.waitFor(() => expect(editor.element.textContent).toContain('Не удалось загрузить инструменты'));
  symbols.mockResolvedValue([{ sym: 'SOLUSDT', base: 'SOL', p: 100, stock: false }]);
  emit('server:conn', true);
  await vi.waitFor(() => expect(editor.element.querySelector('.picks')?.textContent).toContain('SOLUSDT'));
});

it('an asset whose form is open keeps what another tab has changed, but never a part of another instrument', () => {
  engine.set(createDiary({ ops: [createOperation(getToday(), 'deposit', { asset: 'ETH', qty: 2, price: 10 })] }));
  const ether = { ...engine.asset('ETH'), source: 'aggregate' } as Asset;
  updateAsset(ether);
  const open = () => new AssetEditor(document.createElement('div'), { ...ether }, false, false, { close() {} });
  const [renaming, correcting] = [open(), open()];
  renaming.asset.name = 'Ether';
  correcting.pickInstrument({ kind: 'pair', pair: { sym: 'SOLUSDT', base: 'SOL', p: 100, stock: false } });
  updateAsset({ ...ether, cat: 'BTC', source: 'tv', tv: 'NYSE:SOL' });
  renaming.save({ closed: false, close() {} } as Sheet);
  expect(engine.asset('ETH')).toMatchObject({ name: 'Ether', cat: 'BTC', tv: 'NYSE:SOL' });
  expect(engine.catQty('BTC', 'ETH')).toBe(2);
  correcting.save({ closed: false, close() {} } as Sheet);
  expect(engine.asset('ETH')).toMatchObject({ cat: 'BTC', source: 'aggregate', sym: 'SOLUSDT' });
});

/** Opens the form for a new asset, in which Solana has been selected and its first purchase can be entered. */
function openFormForNewSolana(marketPrice: number): AssetEditor {
  vi.spyOn(ex, 'ticker24').mockRejectedValue(new Error('silent'));
  const asset = { kind: 'market', source: 'aggregate', cat: 'ETH', color: '#000000' } as const;
  const editor = new AssetEditor(document.createElement('div'), asset, true, true, { close() {} });
  editor.pickInstrument({ kind: 'pair', pair: { sym: 'SOLUSDT', base: 'SOL', p: marketPrice, stock: false } });
  return editor;
}

async function press(text: string): Promise<void> {
  [...document.querySelectorAll('button')].findLast((button) => button.textContent?.trim() === text)?.click();
  await sleep(5);
}

it('the first purchase of a coin is paid with money that came later that day, and leaves the rest of another coin', () => {
  const day = addDays(getToday(), -1);
  const ops = [
    createOperation(day, 'deposit', { asset: 'USDC', qty: 5, price: 1, time: '12:00' }),
    createOperation(day, 'deposit', { asset: 'USDT', qty: 1000, price: 1, time: '21:00' }),
  ];
  engine.set(createDiary({ ops }));
  engine.ensureBuiltin('USDC');
  const editor = openFormForNewSolana(200);
  Object.assign(editor.operationFormValues.typed, { d: day, time: '14:05' });
  editor.operationFormValues.setAmount('qty', 4);
  editor.operationFormValues.setAmount('price', 200);
  editor.save({ closed: false, close() {} } as Sheet);
  expect(engine.qtyNow()).toMatchObject({ SOL: 4, USDT: 200, USDC: 5 });
});

it('a first purchase dated in the past asks for confirmation if later purchases have spent the same money', async () => {
  document.body.innerHTML = '<div id="sheet-root"></div>';
  const [then, later] = [-9, -2].map((days) => addDays(getToday(), days)) as [string, string];
  const bought = { asset: 'BTC', qty: 1, price: 900, fund: 'USDT', cat: 'BTC', payCat: 'Валютный фонд' };
  engine.set(
    createDiary({
      ops: [
        createOperation(then, 'deposit', { asset: 'USDT', qty: 1000, price: 1 }),
        createOperation(later, 'buy', bought),
      ],
    }),
  );
  const editor = openFormForNewSolana(100);
  editor.operationFormValues.chooseDay(addDays(then, 1));
  editor.operationFormValues.setAmount('qty', 2);
  editor.operationFormValues.setAmount('price', 150);
  const save = () => editor.save({ closed: false, close() {} } as Sheet);
  save();
  expect(document.querySelector('.confirm-sheet')?.textContent).toMatch(/«Валютный фонд»: 200\sUSDT/);
  await press('Отмена');
  expect(engine.get()?.ops).toHaveLength(2);
  save();
  await press('Сохранить');
  expect(engine.get()?.ops.slice(2)).toMatchObject([{ asset: 'SOL', qty: 2, fund: 'USDT' }]);
});

it('whoever types a price in another currency than dollars is shown the market price before saving', () => {
  document.body.innerHTML = '<div id="sheet-root"></div>';
  engine.set(createDiary());
  const editor = openFormForNewSolana(100);
  editor.operationFormValues.setAmount('qty', 2);
  editor.operationFormValues.setAmount('price', 7900);
  editor.save({ closed: false, close() {} } as Sheet);
  expect(document.querySelector('.confirm-sheet')?.textContent).toMatch(/от рыночной \(100,00\s\$\)/);
  expect(engine.get()?.ops).toHaveLength(0);
});

it.each([
  ['the portfolio’s money, also if its deposit was entered later that day', '21:00', 2000, 'USDT', 199.8],
  ['all of that money, also if the price is rounded', '12:00', 2499.4, 'USDT', 0],
  ['money from outside if the portfolio has too little', '12:00', 2500, 'ext', 1000],
])('the first purchase of a coin is paid with %s, as the form says', (_, time, price, fund, left) => {
  const day = addDays(getToday(), -1);
  engine.set(createDiary({ ops: [createOperation(day, 'deposit', { asset: 'USDT', qty: 1000, price: 1, time })] }));
  const editor = openFormForNewSolana(2500);
  Object.assign(editor.operationFormValues.typed, { d: day, time: '14:05' });
  editor.operationFormValues.setAmount('qty', 0.4001);
  editor.operationFormValues.setAmount('price', price);
  editor.draw();
  const payer = editor.element.querySelector('.total small')?.textContent;
  expect(payer).toBe(fund === 'ext' ? undefined : 'из USDT');
  editor.save({ closed: false, close() {} } as Sheet);
  expect(engine.get()?.ops.slice(1)).toMatchObject([{ asset: 'SOL', fund }]);
  expect(engine.qtyNow()['USDT']).toBeCloseTo(left);
});
