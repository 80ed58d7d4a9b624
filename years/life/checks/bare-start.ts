/** Checks a portfolio that is opened on a new device without a connection right after a split was entered. */
import type { Device } from '../../device/device';
import { dayOf } from '../../truth/days';
import type { Difference } from './findings';

/** The new device has only yesterday's prices. A split that is counted wrongly makes a larger difference than this. */
const NEAR = 0.2;

/** `newDevice` is a device that hasn't run the app before. */
export async function bareStart(device: Device, newDevice: Device): Promise<Difference | null> {
  const { clock } = device;
  // The app applies the last changes in this time.
  await clock.pass(5000);
  const truth = device.app.overview('USD')?.worth ?? 0;
  const file = device.app.backupFile();
  newDevice.connect(false);
  await newDevice.look();
  await clock.during(newDevice.app.restore(file));
  const app = newDevice.app.overview('USD')?.worth ?? 0;
  newDevice.close();
  // The app checks the closing prices from before the split again in this time.
  await clock.pass(5000);
  const isNear = Math.abs(app - truth) <= NEAR * Math.abs(truth);
  return isNear ? null : { day: dayOf(clock.now), figure: 'total without a connection, after a split', app, truth };
}
