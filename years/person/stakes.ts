/** Coins that earn: the exchange pays so much of them each day or each week, and a part for a week that is cut short. */
import type { Device } from '../device/device';
import { dayOf } from '../truth/days';
import { digits, held, one, type Scene } from './deeds';
import type { Act } from './life';
import type { Portfolio } from './portfolios';

const RATES = [4, 12, 36.5];

export const STAKES = {
  stake: (act, { app }, { truth, stakes, cats, homes }, scene) => {
    const there = held(scene, scene.coins, act.which);
    if (!there || !app.QZ.engine?.asset(there.asset)) return 'has nothing to stake';
    const { asset } = there;
    const { day: start } = scene;
    const qty = digits(there.units * (0.2 + 0.8 * act.size), 4);
    const apr = one(RATES, act.other);
    const [payout, days] = act.size < 0.5 ? (['D', 1] as const) : (['W', 7] as const);
    const share = (apr / 100 / 365) * days;
    const id = app.saveStake({ asset, qty, apr, start, payout, term: 0, compound: act.priced });
    const moves = [{ asset, cat: cats.length > 0 ? homes.coins : undefined, units: qty * share }];
    truth.entries.set(id, {
      day: start,
      at: 0,
      moves,
      money: 0,
      every: { days, last: '9999', growth: act.priced ? share : 0 },
    });
    stakes.push(id);
    return `stakes ${qty} ${asset} from ${start} on at ${apr} %, paid each ${payout}${act.priced ? ' and left there' : ''}`;
  },
  unstake: ({ which }, { app }, { truth, stakes }, { now }) => {
    const [id = ''] = stakes.splice(Math.floor(which * stakes.length), 1);
    const entry = truth.entries.get(id);
    if (!entry?.every || !app.endStake(id)) return 'has nothing to end';
    truth.entries.set(id, { ...entry, every: { ...entry.every, last: dayOf(now) } });
    return `takes back what earned since ${entry.day}`;
  },
} satisfies Record<string, (act: Act, device: Device, portfolio: Portfolio, scene: Scene) => string>;
