/** Checks that closed days keep their figures when the diary is rebuilt, loaded from disk or restored from a backup. */
import type { Device } from '../../device/device';
import { dayOf } from '../../truth/days';
import type { Difference } from './findings';

type Figures = ReturnType<Device['app']['closedFigures']>;

function changed(before: Figures, after: Figures, by: string): Difference | null {
  for (const name of new Set([...before.keys(), ...after.keys()])) {
    const [truth, app] = [before.get(name), after.get(name)];
    if (
      Object.is(app, truth) ||
      Math.abs((app ?? Infinity) - (truth ?? Infinity)) <= 1e-9 * Math.abs(truth ?? 0) + 1e-9
    )
      continue;
    return { day: name.slice(0, 10), figure: `${name.slice(11)} after ${by}`, app, truth };
  }
  return null;
}

/** The check takes less time than this. */
const TAKES_MS = 300_000;

/** `newDevice` is a device that hasn't run the app before. */
export async function lasting(device: Device, newDevice: Device): Promise<Difference | null> {
  const { clock, online } = device;
  // After midnight there would be one more closed day.
  if (dayOf(clock.now + TAKES_MS) !== dayOf(clock.now)) return null;
  // The last changes are written to the disk in this time.
  await clock.pass(5000);
  const before = device.app.closedFigures();
  const file = device.app.backupFile();
  device.app.rebuild();
  const rebuilt = changed(before, device.app.closedFigures(), 'a rebuild');
  if (rebuilt) return rebuilt;

  // Without a connection the app can't replace a figure by a better one.
  device.close();
  device.connect(false);
  await device.look();
  const restarted = changed(before, device.app.closedFigures(), 'a restart');
  device.connect(online);
  if (restarted) return restarted;

  newDevice.connect(false);
  await newDevice.look();
  await clock.during(newDevice.app.restore(file));
  const restored = changed(before, newDevice.app.closedFigures(), 'a restore');
  newDevice.close();
  return restored;
}
