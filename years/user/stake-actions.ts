/**
 * Actions that start and end stakes with daily or weekly rewards. If a stake ends within a week, it earns a part of
 * that week's reward.
 */
import type { Device } from '../device/device';
import { dayOf, daysBetween } from '../reference/days';
import type { LedgerEntry } from '../reference/reference-ledger';
import {
  roundToDigits,
  findHolding,
  isStablecoin,
  MAIN_STABLECOIN,
  pickByFraction,
  type ActionContext,
} from './operation-actions';
import type { Action } from './actions';
import type { ActiveStake, Portfolio } from './user-portfolios';

const YEARLY_RATES = [4, 12, 36.5];

function endStakeOn({ truth, stakes }: Portfolio, earning: ActiveStake, day: string): void {
  const entry = truth.entries.get(earning.id);
  if (entry?.every) truth.entries.set(earning.id, { ...entry, every: { ...entry.every, last: day } });
  stakes.splice(stakes.indexOf(earning), 1);
}

/**
 * Returns the units of a stake on a day, including rewards that were staked again. `qty` is the number of units at its
 * start.
 */
function getStakedUnits(day: string, { entry, qty }: { entry: LedgerEntry | undefined; qty: number }): number {
  if (!entry?.every) return 0;
  const times = Math.floor((daysBetween(entry.day, day).length - 1) / entry.every.days);
  return qty * (1 + entry.every.growth) ** Math.max(0, times);
}

/**
 * Ends the stakes of an asset for which too few of its remaining units, `staying`, are left. The largest stakes keep
 * their units. A hundredth may be missing because of fees.
 */
export function endUncoveredStakes(portfolio: Portfolio, asset: string, staying: number, day: string): void {
  const needed = portfolio.stakes
    .filter((one) => one.asset === asset)
    .map((earning) => {
      const entry = portfolio.truth.entries.get(earning.id);
      return { earning, units: getStakedUnits(day, { entry, qty: earning.qty }) };
    })
    .toSorted((a, b) => b.units - a.units);
  let unstaked = staying;
  for (const { earning, units } of needed) {
    if (unstaked > 1e-9 && unstaked >= units * 0.99) unstaked -= units;
    else endStakeOn(portfolio, earning, day);
  }
}

export const STAKE_ACTIONS = {
  stake: (act, { app }, { truth, stakes, cats, homes }, scene) => {
    const there = findHolding(scene, act.money ? [MAIN_STABLECOIN, act.money] : scene.coins, act.which);
    if (!there || !app.QZ.engine?.asset(there.asset)) return 'has nothing to stake';
    const { asset } = there;
    const { day: start } = scene;
    // Nothing is staked if a category was deleted since the start of the stake, because the rewards from before would
    // belong to that category.
    if ([...truth.entries.values()].some(({ closed, day }) => closed && day >= start))
      return `leaves ${asset} as it is`;
    const qty = roundToDigits(there.units * (0.2 + 0.8 * act.size), 4);
    const apr = pickByFraction(YEARLY_RATES, act.other);
    const [payout, days] = act.size < 0.5 ? (['D', 1] as const) : (['W', 7] as const);
    const share = (apr / 100 / 365) * days;
    const id = app.saveStake({ asset, qty, apr, start, payout, term: 0, compound: act.priced });
    const home = homes[isStablecoin(asset) ? 'fund' : 'coins'];
    const moves = [{ asset, cat: cats.length > 0 ? home : undefined, units: qty * share }];
    truth.entries.set(id, {
      day: start,
      at: 0,
      moves,
      money: 0,
      every: { days, last: '9999', growth: act.priced ? share : 0 },
    });
    stakes.push({ id, asset, qty });
    return `stakes ${qty} ${asset} from ${start} on at ${apr} %, paid each ${payout}${act.priced ? ' and left there' : ''}`;
  },
  unstake: ({ which }, { app }, portfolio, { now }) => {
    const earning = portfolio.stakes[Math.floor(which * portfolio.stakes.length)];
    const entry = earning && portfolio.truth.entries.get(earning.id);
    if (!entry || !app.endStake(earning.id)) return 'has nothing to end';
    endStakeOn(portfolio, earning, dayOf(now));
    return `takes back what earned since ${entry.day}`;
  },
} satisfies Record<string, (act: Action, device: Device, portfolio: Portfolio, scene: ActionContext) => string>;
