import { expect, it } from 'vitest';
import { getMomentAtTimeOfDay } from '../../diary/document/moments';
import { createOperation } from '../../diary/fixture';
import { createTestDraft, FUND, createOperationContext, createTestDiary } from '../fixture';
import { fillInOperationDefaults } from './draft-defaults';
import { findShortageOfUnitsOrMoney } from './shortage';

it('a purchase dated before the cash fund was deleted can use the money of that fund', () => {
  const doc = createTestDiary();
  doc.categories = doc.categories.filter(({ name }) => name !== FUND);
  for (const one of doc.categories) if (one.name === 'BTC') one.fund = true;
  for (const asset of doc.assets) if (asset.cat === FUND) asset.cat = 'BTC';
  const d = '2026-03-08';
  doc.formerCats = [
    { name: FUND, heir: 'BTC', fund: true, d, t: getMomentAtTimeOfDay(d), assets: ['USDT'], manual: [] },
  ];
  const buy = createTestDraft('buy', {
    d: '2026-03-05',
    asset: 'ETH',
    cat: 'ETH',
    payCat: 'ETH',
    fund: 'USDT',
    price: 2000,
  });
  const context = { ...createOperationContext(buy, { doc }), fund: 'BTC' };
  expect(findShortageOfUnitsOrMoney(context, { ...buy, qty: 1 })).toBeNull();
  expect(findShortageOfUnitsOrMoney(context, { ...buy, qty: 6 })).toMatchObject({ have: 10_060, need: 12_000 });
});

const gone = (name: string, heir: string, d: string) => ({
  name,
  heir,
  d,
  t: getMomentAtTimeOfDay(d),
  assets: [],
  manual: [],
});

it('an operation moved to a day after its category was deleted goes to the replacement category', () => {
  const bought = createOperation('2026-03-05', 'deposit', { asset: 'BTC', qty: 1, cat: 'Запас' });
  const doc = createTestDiary([bought]);
  doc.formerCats = [gone('Запас', 'Резерв', '2026-03-06'), gone('Резерв', 'ETH', '2026-03-08')];
  const categoryOn = (d: string) => {
    const typed = createTestDraft('deposit', { asset: 'BTC', qty: 1, cat: 'Запас', d });
    return fillInOperationDefaults(createOperationContext(typed, { doc, edited: bought }), typed).cat;
  };
  expect(['2026-03-04', '2026-03-07', '2026-03-09'].map(categoryOn)).toEqual(['Запас', 'Резерв', 'ETH']);
});

it('a valuation dated in the past is for a manually valued category that existed on that day', () => {
  const doc = createTestDiary();
  doc.categories = doc.categories.filter(({ name }) => name !== 'Трейдинг');
  doc.formerCats = [{ ...gone('Трейдинг', FUND, '2026-03-06'), manual: ['Трейдинг'] }];
  const accountOn = (d: string) => {
    const typed = createTestDraft('valuation', { value: 5, d });
    return fillInOperationDefaults(createOperationContext(typed, { doc }), typed).cat;
  };
  expect(['2026-03-05', '2026-03-07'].map(accountOn)).toEqual(['Трейдинг', undefined]);
  doc.categories.push({ name: 'Бот', plan: 0, color: '', manual: true });
  expect(['2026-03-05', '2026-03-07'].map(accountOn)).toEqual(['Бот', 'Бот']);
});
