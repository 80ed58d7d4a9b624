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
    const held = [undefined, ...cats].flatMap((cat) => {
      const units = truth.unitsOn(asset, dayAfter(day, -1), cat);
      return units > 1e-6 ? [{ asset, cat, units: units * ratio }] : [];
    });
    const isRight = truth.entries.has(`split of ${asset}`);
    if (held.length === 0 || !app.QZ.engine?.asset(asset)) continue;
    if (app.putSplitRight(asset))
      for (const [place, counted] of held.entries())
        truth.entries.set(`split of ${asset}${place || ''}`, { day, at, moves: [], money: 0, counted });
    else if (!isRight && clock.now > at + DAY) missed.push(asset);
  }
  return missed;
}
