import { expect, it } from 'vitest';
import { addDays, getToday } from '../../foundation/time/days';
import { engine } from '../engine';
import { createClosedDay, createCoin, createDiary, createOperation } from '../fixture';

const worth = () => engine.allViews(engine.liveView({})).map((view) => engine.inCur(view, view.usd, 'KZT'));

it('without a known exchange rate, the price of the user’s latest purchase of the currency counts, also after it is edited', () => {
  const [before, today] = [addDays(getToday(), -1), getToday()];
  const doc = createDiary({
    ops: [createOperation(before, 'deposit', { asset: 'USDT', qty: 100 })],
    days: [createClosedDay(before, {})],
  });
  doc.assets.push(createCoin('KZT', { source: 'tv', tv: 'FX_IDC:KZTUSD', cur: 'USD', sym: null }));
  doc.settings.curList = ['KZT'];
  engine.set(doc);
  // A price from years before the diary was created isn't used as the current rate.
  engine.addOp({ d: '2014-03-01', type: 'deposit', asset: 'KZT', qty: 0, price: 1 / 180 });
  expect(worth()).toEqual([null, null]);

  const bought = engine.addOp({ d: today, type: 'buy', asset: 'KZT', qty: 5_000_000, price: 500, fund: 'ext' });
  expect(worth()).toEqual([0.2, 5_000_000.2]);
  engine.updateOp({ ...bought, price: 1 / 500 });
  expect(worth()).toEqual([50_000, 5_050_000]);
  engine.removeOp(bought.id);
  expect(worth()).toEqual([null, null]);
  // A price from shortly before the diary's creation is used, however long ago that was.
  doc.createdAt = Date.parse('2014-03-20');
  engine.rebuild();
  expect(worth()).toEqual([18_000, 18_000]);
});
