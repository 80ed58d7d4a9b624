/** Checks a portfolio that is opened on a new device without a connection right after a split was entered. */
import type { Device } from '../../device/device';
import { dayOf } from '../../reference/days';
import type { Difference } from './findings';

/** The new device has only yesterday's prices. A split that is counted wrongly makes a larger difference than this. */
const TOLERANCE = 0.2;

/** `newDevice` is a device that hasn't run the app before. */
export async function checkOfflineStartAfterSplit(device: Device, newDevice: Device): Promise<Difference | null> {
  const { clock } = device;
  // The app applies the last changes in this time.
  await clock.advance(5000);
  const truth = device.app.getOverview('USD')?.worth ?? 0;
  const file = device.app.createBackupFile();
  newDevice.setOnline(false);
  await newDevice.openApp();
  await clock.advanceUntilDone(newDevice.app.restoreBackup(file));
  const app = newDevice.app.getOverview('USD')?.worth ?? 0;
  newDevice.closeApp();
  // The app checks the closing prices from before the split again in this time.
  await clock.advance(5000);
  const isNear = Math.abs(app - truth) <= TOLERANCE * Math.abs(truth);
  return isNear ? null : { day: dayOf(clock.now), figure: 'total without a connection, after a split', app, truth };
}
