import fc from 'fast-check';
import { expect, test } from 'vitest';
import { op } from '../diary/fixture';
import { engine } from '../diary/engine';
import { util } from '../foundation/util';
import type { Draft, Ground } from './draft';
import { draft, FUND, groundFor, holdings } from './fixture';
import { fillIn } from './fill-in';
import { makeOperation } from './make-operation';
import { summaryOf } from './summary';

const CATS = [FUND, 'BTC', 'ETH', 'Трейдинг'];
const cat = fc.constantFrom(...CATS);
const coin = fc.constantFrom('BTC', 'ETH');
const amount = fc.double({ min: 0.001, max: 3, noNaN: true });

const typed: fc.Arbitrary<Draft> = fc.oneof(
  fc.record({
    type: fc.constantFrom('buy' as const, 'sell' as const), asset: coin, qty: amount, price: fc.integer({ min: 1, max: 4000 }),
    fee: fc.option(fc.integer({ min: 1, max: 30 })), fund: fc.constantFrom('USDT', 'USDC'), payCat: fc.option(cat, { nil: undefined }),
  }),
  fc.record({ type: fc.constant('transfer' as const), asset: coin, toAsset: fc.constantFrom('USDT', 'USDC'), qty: amount }),
  fc.record({ type: fc.constant('realloc' as const), fromCat: cat, toCat: cat, value: fc.integer({ min: 1, max: 5000 }) }),
  fc.record({ type: fc.constant('adjust' as const), asset: coin, cat, value: amount }),
).map(({ type, ...fields }) => draft(type, fields as Partial<Draft>));

/** What a line of the summary speaks of, as the portfolio shows it now. */
function shownNow(ground: Ground, label: string): string | undefined {
  const [, ticker = '', place] = /^(\S+)(?: в «(.+)»)? после операции$/.exec(label) ?? [];
  if (ticker) return util.num(place ? engine.catQty(place, ticker) : engine.qtyNow()[ticker] ?? 0);
  if (!CATS.includes(label)) return undefined;
  return util.money(engine.catValue(engine.allocNow()[label], (id) => ground.price(id) ?? 0));
}

test('what the summary promises is what the portfolio shows after saving', () => {
  let promises = 0;
  fc.assert(fc.property(typed, fc.boolean(), fc.array(fc.tuple(cat, fc.integer({ min: 1, max: 9000 })), { maxLength: 3 }), (entered, catsOn, money) => {
    const doc = engine.set(holdings(money.map(([place, qty]) => op('2026-03-05', 'deposit', { asset: 'USDT', qty, price: 1, cat: place }))));
    const ground = groundFor(entered, { doc, catsOn });
    const { lines, warnings } = summaryOf(ground, fillIn(ground, entered));
    const made = makeOperation(entered, ground);
    if (!made.problem?.text) expect(warnings.length > 0).toBe(made.problem !== undefined);
    if (!made.op) return;

    engine.addOp(made.op);
    for (const { label, value, cls } of lines) {
      const now = shownNow(ground, label);
      // What a category lacks comes from the fund, as the next line says.
      const promised = cls === 'neg' && entered.type === 'buy' ? util.num(0) : value;
      if (now !== undefined) promises++;
      expect(now ?? promised, `${entered.type}: ${label}`).toBe(promised);
    }
    if (entered.type === 'adjust') expect(catsOn ? engine.catQty(made.op.cat ?? '', entered.asset ?? '') : engine.qtyNow()[entered.asset ?? '']).toBeCloseTo(entered.value ?? 0, 9);
  }), { numRuns: 300 });
  expect(promises).toBeGreaterThan(100);
});
