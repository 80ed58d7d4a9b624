/**
 * Checks the portfolio's total after a backup with a newly entered share split is restored on a new device without a
 * connection.
 */
import type { Device } from '../../device/device';
import { dayOf } from '../../reference/days';
import type { Difference } from './findings';

/**
 * The allowed difference as a share of the total, because the new device has only yesterday's prices. A split that is
 * counted wrongly makes a larger difference.
 */
const TOLERANCE = 0.2;

/**
 * Returns the difference between the totals on both devices, or null if it is small enough. `newDevice` must not have
 * run the app before.
 */
export async function checkOfflineStartAfterSplit(device: Device, newDevice: Device): Promise<Difference | null> {
  const { clock } = device;
  // Gives the app time to apply the last changes.
  await clock.advance(5000);
  const truth = device.app.getOverview('USD')?.worth ?? 0;
  const file = device.app.createBackupFile();
  newDevice.setOnline(false);
  await newDevice.openApp();
  await clock.advanceUntilDone(newDevice.app.restoreBackup(file));
  const app = newDevice.app.getOverview('USD')?.worth ?? 0;
  newDevice.closeApp();
  // Gives the app time to check the closing prices from before the split again.
  await clock.advance(5000);
  const isNear = Math.abs(app - truth) <= TOLERANCE * Math.abs(truth);
  return isNear ? null : { day: dayOf(clock.now), figure: 'total without a connection, after a split', app, truth };
}
