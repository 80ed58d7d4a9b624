/**
 * Checks that two synchronised devices have exactly the same figures for all closed days. Rounding differences are
 * allowed for combined portfolios and between different versions of the app.
 */
import type { Device } from '../../device/device';
import type { Difference } from './findings';

export function compareDevices([one, other]: readonly Device[]): Difference | null {
  if (!one || !other) return null;
  // Each device computes a combined portfolio itself. Its figures may differ in the last digit if a price was converted
  // at another rate before.
  const isSum = one.app.QZ.engine?.get()?.settings.pfKind === 'sum';
  // Another version of the app may add up the same figures in another order.
  const [least, part] = one.hasOtherVersion || other.hasOtherVersion ? [1e-6, 1e-9] : [0, isSum ? 1e-12 : 0];
  const isSame = (app = NaN, truth = NaN): boolean =>
    Object.is(app, truth) || Math.abs(app - truth) <= part * Math.abs(truth) + least;
  const [here, there] = [one.app.listClosedDayFigures(), other.app.listClosedDayFigures()];
  for (const name of new Set([...here.keys(), ...there.keys()])) {
    const [app, truth] = [here.get(name), there.get(name)];
    if (!isSame(app, truth))
      return { day: name.slice(0, 10), figure: `${name.slice(11)} on the other device`, app, truth };
  }
  return null;
}
