/** Whichever device closed a day: once they have come together, both tell the same of it, to the last digit. */
import type { Device } from '../../device/device';
import type { Difference } from './findings';

export function alike([one, other]: readonly Device[]): Difference | null {
  const [here, there] = [one?.app.closedFigures(), other?.app.closedFigures()];
  for (const [name, truth] of there ?? []) {
    const [day = '', figure] = name.split(' ');
    const app = here?.get(name);
    if (!Object.is(app, truth)) return { day, figure: `${figure} on the other device`, app, truth };
  }
  return null;
}
