import '../../lang/en';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createClosedDay, createDiary, createOperation } from '../../diary/fixture';
import type { Settings } from '../../diary/settings';
import { i18n } from '../../foundation/i18n';
import {
  convertDollars,
  getRatesOfPastDay,
  formatConvertedDollars,
  formatUnitPrice,
  getPortfolioTotalInCurrency,
} from './format-money';
import { renderMoneyPill, renderPercentPill } from './pills';
import { addSoftHyphens } from './soft-hyphens';
import { state } from '../state';

const PAST = '2024-03-04';

/** Replaces non-breaking spaces by ordinary ones, so that the expected texts are readable. */
const plain = (text: { toString(): string }): string => String(text).replaceAll('\u00a0', ' ');

/**
 * Opens a diary in which a dollar cost 100 rubles or 0.9 euros on the day `PAST`, and a bitcoin 50 000 dollars. Now a
 * dollar costs 80 rubles.
 */
function open(settings: Partial<Settings> = {}): void {
  const doc = createDiary({
    ops: [createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 1000, price: 1 })],
    days: [createClosedDay(PAST, { BTC: 50_000 }, { fx: 100, fxs: { EUR: 0.9 } })],
  });
  Object.assign(
    doc.settings,
    { fxMode: 'cbr', fxCbr: { value: 80, ts: Date.now() }, curList: ['USD', 'RUB', 'BTC', 'EUR', 'GBP'] },
    settings,
  );
  engine.set(doc);
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-03-06T12:00') });
  open();
});
afterEach(() => {
  vi.useRealTimers();
  i18n.set('ru');
  state.live = null;
});

describe('an amount of money', () => {
  it.each([
    // Without a day and a currency, the current exchange rate and the display currency are used.
    [1.5, undefined, undefined, '1,50 $'],
    [-0.001, undefined, undefined, '0,00 $'],
    [null, PAST, 'RUB', '—'],
    // Amounts of a past day use the exchange rate of that day. Amounts from 100 000 rubles have no decimals.
    [999.995, PAST, 'RUB', '99 999,50 ₽'],
    [1000, PAST, 'RUB', '100 000 ₽'],
    [-123_456.789, PAST, 'RUB', '−12 345 679 ₽'],
    [1000, undefined, 'RUB', '80 000,00 ₽'],
    [10, PAST, 'EUR', '9,00 €'],
    [10, undefined, 'EUR', '9,00 €'],
    // The exchange rate of the pound is unknown.
    [10, PAST, 'GBP', '—'],
    [10, PAST, 'USDT', '10,00 USDT'],
    [75_000, PAST, 'BTC', '1,5000 ₿'],
    [25_000, PAST, 'BTC', '0,500000 ₿'],
  ])('%f $ of %s in %s is %s', (usd, day, cur, text) => {
    expect(plain(formatConvertedDollars(usd, getRatesOfPastDay(day), cur))).toBe(text);
  });

  it('in bitcoin is unknown until bitcoin’s price is', () => {
    expect(formatConvertedDollars(100, null, 'BTC')).toBe('—');
    state.live = { btcPx: 100_000 } as typeof state.live;
    expect(convertDollars(100, null, 'BTC')).toBe(0.001);
  });

  it('in rubles is unknown without an exchange rate', () => {
    engine.set(createDiary());
    expect([formatConvertedDollars(100, null, 'RUB'), convertDollars(100, null, 'RUB')]).toEqual(['—', null]);
  });

  it('has the English format in English', () => {
    i18n.set('en');
    expect(
      [
        formatConvertedDollars(-1234.5),
        formatConvertedDollars(25_000, getRatesOfPastDay(PAST), 'BTC'),
        formatConvertedDollars(1000, getRatesOfPastDay(PAST), 'RUB'),
      ].map(plain),
    ).toEqual(['−$1,234.50', '₿0.500000', '100,000 ₽']);
  });
});

it('today has no day view, since its exchange rates are the current ones', () => {
  expect([
    getRatesOfPastDay('2024-03-06'),
    getRatesOfPastDay('2024-03-07'),
    getRatesOfPastDay(null),
    getRatesOfPastDay(PAST)?.fx,
  ]).toEqual([null, null, null, 100]);
});

it('a day’s stored total is used, whatever an exchange rate would make of it', () => {
  const view = { ...engine.view(PAST), usd: 10, rub: 777, btc: 0.5 } as Parameters<
    typeof getPortfolioTotalInCurrency
  >[0];
  expect(['USD', 'USDT', 'RUB', 'BTC', 'EUR', 'GBP'].map((cur) => getPortfolioTotalInCurrency(view, cur))).toEqual([
    10,
    10,
    777,
    0.5,
    9,
    null,
  ]);
  expect(getPortfolioTotalInCurrency(null, 'USD')).toBeNull();
});

it.each([
  ['USD', 94_218.4, false, '94 218,40 $'],
  ['USD', 94_218.4, true, '94 218 $'],
  ['EUR', 0.5, false, '0,4500 €'],
  // This price is one euro, apart from a rounding error of the conversion through dollars.
  ['EUR', 1.111_111_111_111_1, false, '1,00 €'],
  ['EUR', 2000, false, '1 800,00 €'],
  ['EUR', 2000, true, '1 800 €'],
  // A unit price is never shown in bitcoin. It is shown in dollars instead, as it is while the exchange rate of the
  // display currency is unknown.
  ['BTC', 0.5, false, '0,5000 $'],
  ['GBP', 2, false, '2,00 $'],
  ['EUR', NaN, false, '—'],
])('in %s a unit that costs %f $ (short: %s) is shown as %s', (displayCur, usd, short, text) => {
  open({ displayCur });
  expect(plain(formatUnitPrice(usd, getRatesOfPastDay(PAST), short))).toBe(text);
});

/** Returns the CSS class and the text of a label that shows a change (a "pill"), and whether it has an arrow. */
function read(pill: { toString(): string }): [cls: string, text: string, arrow: boolean] {
  const markup = String(pill);
  return [/pill num ?(\w*)/.exec(markup)?.[1] ?? '', plain(markup.replace(/<[^>]*>/g, '')), markup.includes('<svg')];
}

describe('a pill', () => {
  it.each([
    [0.0123, 'pos', '+1,23%', true],
    [-0.00001, 'flat', '0,00%', false],
    [-0.0001, 'neg', '−0,01%', true],
    [0, 'flat', '0,00%', false],
    [null, '', '—', false],
    [Infinity, '', '—', false],
  ])('of the change %f', (change, ...parts) => expect(read(renderPercentPill(change))).toEqual(parts));

  it.each([
    [1204.18, 'pos', '+1 204,18 $', true],
    [-3, 'neg', '−3,00 $', true],
    [-0.004, 'flat', '0,00 $', false],
    [undefined, '', '—', false],
  ])('of the amount %f', (usd, ...parts) => expect(read(renderMoneyPill(usd))).toEqual(parts));
});

it.each([
  ['Перераспределение', 'Пере·распре·де·ле·ние'],
  ['Корректировка BTC', 'Корректи·ровка BTC'],
  // A word of ten letters is too short to be broken.
  ['Пополнения', 'Пополнения'],
])('«%s» may break as %s', (text, broken) => expect(addSoftHyphens(text).replaceAll('\u00ad', '·')).toBe(broken));
