import { expect, it } from 'vitest';
import { engine } from '../../diary/engine';
import { closed, coin, diary, op } from '../../diary/fixture';
import { dayNow, addDays } from '../../foundation/time/days';
import { storeOperation } from './store';

const worth = () => engine.allViews(engine.liveView({})).map((view) => engine.inCur(view, view.usd, 'KZT'));

it('while nobody tells what a dollar costs, all money is worth what the person says', () => {
  const [before, today] = [addDays(dayNow(), -1), dayNow()];
  const doc = diary({ ops: [op(before, 'deposit', { asset: 'USDT', qty: 100 })], days: [closed(before, {})] });
  doc.assets.push(coin('KZT', { source: 'tv', tv: 'FX_IDC:KZTUSD', cur: 'USD', sym: null }));
  doc.settings.curList = ['KZT'];
  engine.set(doc);
  // What it cost years ago says nothing of now.
  storeOperation({ d: '2014-03-01', type: 'deposit', asset: 'KZT', qty: 0, price: 1 / 180 }, []);
  expect(worth()).toEqual([null, null]);

  const bought = storeOperation(
    { d: today, type: 'buy', asset: 'KZT', qty: 5_000_000, price: 1 / 500, fund: 'ext' },
    [],
  );
  expect(worth()).toEqual([50_000, 5_050_000]);
  // Who has told it once isn't asked by every other price.
  storeOperation({ ...bought, price: 1 / 480 }, []);
  expect(worth()).toEqual([50_000, 5_050_000]);
});
