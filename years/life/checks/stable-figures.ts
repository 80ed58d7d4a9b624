/** Checks that closed days keep their figures when the diary is rebuilt, loaded from disk or restored from a backup. */
import type { Device } from '../../device/device';
import { dayOf } from '../../reference/days';
import type { Difference } from './findings';

type Figures = ReturnType<Device['app']['listClosedDayFigures']>;

function findChangedFigure(before: Figures, after: Figures, by: string): Difference | null {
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

/** More simulated time than the check needs. If midnight is nearer than this, the check is skipped. */
const MAX_CHECK_MS = 300_000;

/** Returns the first figure that has changed, or null. `newDevice` must not have run the app before. */
export async function checkFiguresAreStable(device: Device, newDevice: Device): Promise<Difference | null> {
  const { clock, online } = device;
  // The check is skipped shortly before midnight, because another closed day would change the figures.
  if (dayOf(clock.now + MAX_CHECK_MS) !== dayOf(clock.now)) return null;
  // Gives the app time to write the last changes to the disk.
  await clock.advance(5000);
  const before = device.app.listClosedDayFigures();
  const file = device.app.createBackupFile();
  device.app.rebuildDiary();
  const rebuilt = findChangedFigure(before, device.app.listClosedDayFigures(), 'a rebuild');
  if (rebuilt) return rebuilt;

  // The app is restarted without a connection, so that it can't replace a figure by a better one.
  device.closeApp();
  device.setOnline(false);
  await device.openApp();
  const restarted = findChangedFigure(before, device.app.listClosedDayFigures(), 'a restart');
  device.setOnline(online);
  if (restarted) return restarted;

  newDevice.setOnline(false);
  await newDevice.openApp();
  await clock.advanceUntilDone(newDevice.app.restoreBackup(file));
  const restored = findChangedFigure(before, newDevice.app.listClosedDayFigures(), 'a restore');
  newDevice.closeApp();
  return restored;
}
