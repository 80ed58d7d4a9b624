import { expect, test } from 'vitest';
import type { Diary } from '../../diary/types';
import { doc } from './fixture';
import { idsOfMade, withoutMade } from './left-behind';

const firing = (alert: string) => ({ id: `${alert}-1`, alert, t: 1 });
const group = (id: string, ...items: string[]) => ({ id, name: id, items: items.map((item) => ({ id: item })) });

function made(...names: string[]): Diary {
  const [hers = '', ...more] = names;
  return doc('main', {
    alerts: names.map((id) => ({ id })),
    alertLog: names.map(firing),
    settings: {
      theme: 'light',
      watchlist: { v: 1, groups: [group('first', ...names), group('own', hers)] },
      chartDraw: { BTC: names.map((id) => ({ id })), ETH: [{ id: hers }] },
      paper: { byHand: names.length, cash: more.length },
    },
  });
}

test('of what lies in a diary without entries only that stays which was made since', () => {
  const ids = idsOfMade(made('hers'));
  expect(withoutMade(made('hers', 'his'), ids)).toEqual({
    alerts: [{ id: 'his' }],
    alertLog: [firing('his')],
    settings: {
      watchlist: { v: 1, groups: [group('first', 'his')] },
      chartDraw: { BTC: [{ id: 'his' }] },
      paper: { byHand: 2, cash: 1 },
    },
  });
  const nothing = { alerts: [], alertLog: [], settings: { chartDraw: {} } };
  expect(withoutMade(made('hers'), ids)).toEqual(nothing);
});
