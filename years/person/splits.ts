/** A share was split. The app says so, and the person lets it multiply what was held. */
import type { Device } from '../device/device';
import { dayAfter, endOf } from '../truth/days';
import type { Ledger } from '../truth/ledger';
import { SPLITS } from '../world/shares';
import type { Portfolio } from './portfolios';

const DAY = 86_400_000;

const dayOfSplit = (at: number): string => new Date(at).toISOString().slice(0, 10);
const nameOf = (asset: string): string => `split of ${asset}`;

/** Whether somebody who counts a share on that day finds other units than the diary still has. */
export function isSplitUntold({ entries }: Ledger, share: string, day: string): boolean {
  return SPLITS.some(({ asset, at }) => asset === share && dayOfSplit(at) <= day && !entries.has(nameOf(asset)));
}

/** Whether there were such shares when theirs was split. */
function hadThen({ truth, cats }: Portfolio, { asset, at }: (typeof SPLITS)[number]): boolean {
  const day = dayAfter(dayOfSplit(at), -1);
  return [undefined, ...cats].some((cat) => truth.unitsOn(asset, day, cat) > 1e-6);
}

/** Until a split is entered the new price stands beside the old units. */
export function awaitsSplit(portfolio: Portfolio, now: number): boolean {
  const isEntered = (asset: string): boolean => portfolio.truth.entries.has(nameOf(asset));
  return SPLITS.some((split) => split.at <= now && !isEntered(split.asset) && hadThen(portfolio, split));
}

/** Answers how many splits were put in, and which ones the app should have told of and didn't. */
export function putSplitsRight({ app, clock }: Device, portfolio: Portfolio): { putIn: number; missed: string[] } {
  const { truth } = portfolio;
  const missed: string[] = [];
  let putIn = 0;
  for (const split of SPLITS.filter(({ at }) => at < clock.now)) {
    const { asset, at, ratio } = split;
    const day = dayOfSplit(at);
    const name = nameOf(asset);
    if (!hadThen(portfolio, split) || !app.QZ.engine?.asset(asset)) continue;
    if (app.putSplitRight(asset)) {
      // All that is entered for the day itself counts in the new units already.
      truth.entries.set(name, { day, at: endOf(dayAfter(day, -1)), moves: [], money: 0, split: { asset, ratio } });
      putIn++;
    } else if (!truth.entries.has(name) && clock.now > at + DAY) missed.push(asset);
  }
  return { putIn, missed };
}
