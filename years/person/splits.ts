/** Splits of shares. The app shows a notice, and the user lets it multiply the units held. */
import type { Device } from '../device/device';
import { dayAfter, endOf } from '../truth/days';
import type { Ledger } from '../truth/ledger';
import { SPLITS } from '../world/shares';
import type { Portfolio } from './portfolios';

const DAY = 86_400_000;

const dayOfSplit = (at: number): string => new Date(at).toISOString().slice(0, 10);
const nameOf = (asset: string): string => `split of ${asset}`;

/** Whether a share was split by that day and the diary still has the old units. */
export function isSplitUntold({ entries }: Ledger, share: string, day: string): boolean {
  return SPLITS.some(({ asset, at }) => asset === share && dayOfSplit(at) <= day && !entries.has(nameOf(asset)));
}

/** Whether the share was held on the day before its split. */
function hadThen({ truth, cats }: Portfolio, { asset, at }: (typeof SPLITS)[number]): boolean {
  const day = dayAfter(dayOfSplit(at), -1);
  return [undefined, ...cats].some((cat) => truth.unitsOn(asset, day, cat) > 1e-6);
}

/** Whether a split hasn't been entered yet. Until then the app shows the new price with the old units. */
export function awaitsSplit(portfolio: Portfolio, now: number): boolean {
  const isEntered = (asset: string): boolean => portfolio.truth.entries.has(nameOf(asset));
  return SPLITS.some((split) => split.at <= now && !isEntered(split.asset) && hadThen(portfolio, split));
}

/** Enters all splits that the app shows. Returns their number, and the shares whose split the app has missed. */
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
