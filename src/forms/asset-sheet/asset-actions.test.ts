// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { createCoin, createDiary, createOperation, USDT } from '../../diary/fixture';
import { addDays, getToday } from '../../foundation/time/days';
import { runAssetAction } from './asset-actions';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));
// The day doesn't change between two steps of a test.
vi.useFakeTimers({ toFake: ['Date'] });

const field = (key: string) => document.querySelector(`[data-f=${key}]`) as HTMLInputElement;

it('a sale doesn’t suggest what was once paid as the price if no quote was ever known', () => {
  const bought = createOperation(addDays(getToday(), -900), 'deposit', { asset: 'BTC', qty: 5, price: 8000 });
  engine.set(createDiary({ ops: [bought] }));
  app.prices = {};
  app.live = engine.liveView({});
  document.body.innerHTML = '<div id="sheet-root"></div>';
  runAssetAction('sell', createCoin('BTC'), null);
  expect([app.live?.a['BTC']?.p, field('price').value]).toEqual([8000, '']);
});

it.each(['buy', 'sell', 'deposit', 'withdraw', 'income', 'loss'])(
  'the form opened by the action "%s" offers the live price for today and none for an earlier day',
  (action) => {
    const today = getToday();
    engine.set(
      createDiary({ ops: [createOperation(addDays(today, -9), 'deposit', { asset: 'BTC', qty: 5, price: 60_000 })] }),
    );
    app.prices = { BTC: { p: 70_000, ts: Date.now() } };
    document.body.innerHTML = '<div id="sheet-root"></div>';
    runAssetAction(action, createCoin('BTC'), null);
    const priceOn = (day: string): string => {
      field('d').value = day;
      field('d').dispatchEvent(new Event('input', { bubbles: true }));
      return field('price').value;
    };
    expect([field('price').value, priceOn(addDays(today, -3)), priceOn(today)]).toEqual(['70000', '', '70000']);
  },
);

it.each([
  [true, ['0,5', '0,25', '0']],
  [false, ['0,75', '0,75', '0,5']],
])(
  'a correction offers what was held in the selected category and on the selected day (categories on: %s)',
  (catsOn, held) => {
    const days = [-9, -5, -7].map((ago) => addDays(getToday(), ago));
    const doc = createDiary({
      ops: [
        createOperation(days[0] ?? '', 'deposit', { asset: 'BTC', qty: 0.5, price: 60_000 }),
        createOperation(days[1] ?? '', 'deposit', { asset: 'BTC', qty: 0.25, price: 60_000, cat: 'ETH' }),
      ],
    });
    doc.settings.useCats = catsOn;
    engine.set(doc);
    document.body.innerHTML = '<div id="sheet-root"></div>';
    runAssetAction('adjust', createCoin('BTC'), null);
    const select = (key: string, value: string, event: 'input' | 'change'): string => {
      if (field(key)) field(key).value = value;
      field(key)?.dispatchEvent(new Event(event, { bubbles: true }));
      return field('value').value;
    };
    expect([field('value').value, select('cat', 'ETH', 'change'), select('d', days[2] ?? '', 'input')]).toEqual(held);
  },
);

it('a coin that is bought from the sheet of the cash fund’s money goes into its own category', () => {
  engine.set(
    createDiary({ ops: [createOperation(addDays(getToday(), -9), 'deposit', { asset: 'USDT', qty: 500, price: 1 })] }),
  );
  document.body.innerHTML = '<div id="sheet-root"></div>';
  runAssetAction('buyWith', USDT, 'Валютный фонд');
  const selected = [...document.querySelectorAll('select')].map(
    ({ selectedOptions }) => selectedOptions[0]?.textContent,
  );
  expect(selected).toEqual(['BTC', 'BTC', 'Валютный фонд · USDT (500,00)']);
});
