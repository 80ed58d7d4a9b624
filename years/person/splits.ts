/** A share was split. The app says so, and the person lets it multiply what was held. */
import type { Device } from '../device/device';
import { dayAfter } from '../truth/days';
import { SPLITS } from '../world/shares';
import type { Portfolio } from './portfolios';

const DAY = 86_400_000;

/** Answers which splits the app should have told of and didn't. */
export function putSplitsRight({ app, clock }: Device, { truth, cats }: Portfolio): string[] {
  const missed: string[] = [];
  for (const { asset, at, ratio } of SPLITS.filter((split) => split.at < clock.now)) {
    const day = new Date(at).toISOString().slice(0, 10);
    const name = `split of ${asset}`;
    const isHeld = [undefined, ...cats].some((cat) => truth.unitsOn(asset, dayAfter(day, -1), cat) > 1e-6);
    if (!isHeld || !app.QZ.engine?.asset(asset)) continue;
    if (app.putSplitRight(asset)) truth.entries.set(name, { day, at, moves: [], money: 0, split: { asset, ratio } });
    else if (!truth.entries.has(name) && clock.now > at + DAY) missed.push(asset);
  }
  return missed;
}
