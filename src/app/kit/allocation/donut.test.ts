// @vitest-environment happy-dom
import '../../../charts/charts';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { engine } from '../../../diary/engine';
import { createCoin, createDiary, createOperation, USDT } from '../../../diary/fixture';
import type { LiveView } from '../../../diary/types';
import { QZ } from '../../../foundation/qz';
import { sum } from '../../../foundation/lists';
import { fitDonutToBox } from './fit-donut';
import { buildAllocationDonutData } from './donut-data';
import { createAllocationDonut } from './donut';

/**
 * Two category names that could be mistaken for a built-in property and for HTML. The first category holds the four
 * most valuable of the eight coins.
 */
const CATS = ['constructor', '"<b>'];
const COINS = Array.from({ length: 8 }, (_, i) => `C${i + 1}`);

function open(useCats = true): LiveView {
  const doc = createDiary({
    assets: [
      USDT,
      ...COINS.map((id, i) =>
        createCoin(id, { cat: CATS[i < 4 ? 1 : 0], name: `Coin ${id}`, color: i === 7 ? '#123456' : '' }),
      ),
    ],
    ops: COINS.map((asset, i) => createOperation('2024-03-05', 'buy', { asset, qty: 1, price: i + 1, fund: 'ext' })),
  });
  doc.categories.push(...CATS.map((name) => ({ name, plan: 0, color: '#FFFFFF' })));
  doc.settings.useCats = useCats;
  engine.set(doc);
  return engine.liveView({});
}

let host: HTMLElement;
const legend = (): string[] =>
  [...host.querySelectorAll('li')].map((row) => (row.textContent ?? '').replace(/\s+/g, ' ').trim());
const arcs = (): (string | null)[] =>
  [...host.querySelectorAll('[data-name]')].map((arc) => arc.getAttribute('data-key'));
const press = (selector: string): boolean | undefined =>
  host.querySelector(selector)?.dispatchEvent(new MouseEvent('click', { bubbles: true }));

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-03-06T12:00') });
  host = document.createElement('div');
  document.body.append(host);
});
afterEach(() => {
  vi.useRealTimers();
  host.remove();
  delete QZ.forms;
});

it('a category opens and closes again, and clicks during the animation are ignored', () => {
  const live = open();
  const onPaint = vi.fn<() => void>();
  const card = vi.fn<() => void>();
  document.body.addEventListener('click', card, { once: true });
  const pill = document.createElement('b');
  const ring = createAllocationDonut(host, { onPaint, pill });
  ring.open('constructor');
  ring.update(live);
  expect([legend(), arcs(), pill.textContent]).toEqual([
    ['constructor72,2%', '"<b>27,8%'],
    ['c:constructor', 'c:"<b>'],
    '2 категории',
  ]);

  press('[data-key="c:constructor"]');
  press('[data-sdcat="constructor"]');
  ring.open('"<b>');
  expect(ring.drill()).toBeNull();
  vi.advanceTimersByTime(200);
  expect([ring.drill(), pill.textContent, onPaint.mock.calls.length]).toEqual(['constructor', 'Активов: 4', 1]);
  expect(legend()).toEqual(['constructor', 'C8 Coin C830,8%', 'C7 Coin C726,9%', 'C6 Coin C623,1%', 'C5 Coin C519,2%']);
  expect([...host.querySelectorAll('[data-name]')].map((arc) => arc.getAttribute('stroke'))).toEqual([
    '#123456',
    '#26A17B',
    '#F7931A',
    '#7B61FF',
  ]);

  // The animation is still running, so this click is ignored.
  press('[data-sdback]');
  vi.advanceTimersByTime(260);
  expect(ring.drill()).toBe('constructor');
  const assetDetail = vi.fn<(id: string, context?: { cat?: string }) => void>();
  QZ.forms = { assetDetail } as typeof QZ.forms;
  press('[data-sdasset=C8]');
  expect(assetDetail).toHaveBeenCalledWith('C8', { cat: 'constructor' });
  press('[data-key="a:C8"]');
  vi.advanceTimersByTime(460);
  expect([ring.drill(), legend().length]).toEqual([null, 2]);
  expect(card).not.toHaveBeenCalled();

  press('[data-sdcat]');
  ring.destroy();
  vi.advanceTimersByTime(1000);
  expect(ring.drill()).toBeNull();
});

it('shows all categories when the open one has been emptied', () => {
  const live = open();
  const ring = createAllocationDonut(host);
  ring.update(live);
  ring.open('"<b>');
  vi.advanceTimersByTime(460);
  expect(ring.drill()).toBe('"<b>');
  for (const asset of COINS.slice(0, 4))
    engine.addOp({ d: '2024-03-06', type: 'sell', asset, qty: 1, price: 1, fund: 'ext' });
  ring.update(engine.liveView({}));
  expect([ring.drill(), legend()]).toEqual([null, ['constructor100,0%']]);
});

it('without categories the donut shows seven parts, the last for all other assets, and nothing can be clicked', () => {
  const ring = createAllocationDonut(host);
  ring.update(open(false));
  expect(legend()).toEqual(['C822,2%', 'C719,4%', 'C616,7%', 'C513,9%', 'C411,1%', 'C38,3%', 'Прочее8,3%']);
  expect([arcs().filter(Boolean), host.querySelectorAll('button').length]).toEqual([[], 0]);
  press('[data-name]');
  vi.advanceTimersByTime(460);
  expect(ring.drill()).toBeNull();
});

it.each([true, false])('includes debts, so that its parts add up to the total (categories: %s)', (useCats) => {
  open(useCats);
  engine.addOp({ d: '2024-03-06', type: 'withdraw', asset: 'C1', qty: 5, price: 1 });
  const live = engine.liveView({});
  const { segments: parts, total } = buildAllocationDonutData(live, null);
  expect([total, sum(parts, ({ value }) => value)]).toEqual([live.usd, expect.closeTo(31, 9)]);
  expect(sum(parts, ({ share }) => share)).toBeCloseTo(1, 9);
});

describe('the donut fits a box', () => {
  it.each([
    [400, 500, 4, 150, { scale: 1.35, ring: 288 }],
    [300, 300, 6, 210, null],
  ])('%i × %i with %i rows', (width, height, rows, size, found) => {
    expect(fitDonutToBox(width, height, rows, size)).toEqual(found);
  });

  it('the donut returns to its plain layout when the box is too small', () => {
    const ring = createAllocationDonut(host);
    ring.update(open());
    ring.fit(400, 500);
    expect([host.style.getPropertyValue('--sd-f'), host.style.getPropertyValue('--sd-ring')]).toEqual([
      '1.35',
      '288px',
    ]);
    ring.fit(0, 500);
    expect(host.style.getPropertyValue('--sd-f')).toBe('1.35');
    ring.fit(100, 100);
    expect([host.style.getPropertyValue('--sd-f'), host.style.getPropertyValue('--sd-ring')]).toEqual(['', '']);
  });
});
