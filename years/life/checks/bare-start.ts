/** On a device without a connection, which never heard a price, a portfolio is worth what it was when a split was put in. */
import type { Device } from '../../device/device';
import { dayOf } from '../../truth/days';
import type { Difference } from './findings';

/** Yesterday's prices stand in for today's: a split would be further off. */
const NEAR = 0.2;

/** `bare`: one on which the app has never been. */
export async function bareStart(device: Device, bare: Device): Promise<Difference | null> {
  const { clock } = device;
  // What was pressed last is counted by then.
  await clock.pass(5000);
  const truth = device.app.overview('USD')?.worth ?? 0;
  const file = device.app.backupFile();
  bare.connect(false);
  await bare.look();
  await clock.during(bare.app.restore(file));
  const app = bare.app.overview('USD')?.worth ?? 0;
  bare.close();
  // The closes of before the split are looked up once more.
  await clock.pass(5000);
  const isNear = Math.abs(app - truth) <= NEAR * Math.abs(truth);
  return isNear ? null : { day: dayOf(clock.now), figure: 'total without a connection, after a split', app, truth };
}
