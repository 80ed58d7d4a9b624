/** Whichever device closed a day: once they have come together, both tell the same of it, to the last digit. */
import type { Device } from '../../device/device';
import type { Difference } from './findings';

export function alike([one, other]: readonly Device[]): Difference | null {
  if (!one || !other) return null;
  // Each device puts a sum together by itself: a price that was counted at another rate first may end in another digit.
  const isSum = one.app.QZ.engine?.get()?.settings.pfKind === 'sum';
  // Two versions may add up the same figures in another order.
  const [least, part] = one.isOther || other.isOther ? [1e-6, 1e-9] : [0, isSum ? 1e-12 : 0];
  const isSame = (app = NaN, truth = NaN): boolean =>
    Object.is(app, truth) || Math.abs(app - truth) <= part * Math.abs(truth) + least;
  const [here, there] = [one.app.closedFigures(), other.app.closedFigures()];
  for (const name of new Set([...here.keys(), ...there.keys()])) {
    const [app, truth] = [here.get(name), there.get(name)];
    if (!isSame(app, truth))
      return { day: name.slice(0, 10), figure: `${name.slice(11)} on the other device`, app, truth };
  }
  return null;
}
