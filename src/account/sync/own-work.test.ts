import { expect, test } from 'vitest';
import { HOUR, MINUTE, SECOND } from '../../foundation/time/durations';
import { OwnWork } from './own-work';

/** How many of the uploads that are tried every two seconds go up within an hour. */
function sentInAnHour(begin: number, own: OwnWork): number {
  let sent = 0;
  for (let now = begin; now < begin + HOUR; now += 2 * SECOND) if (own.waits(now) === 0) sent++;
  return sent;
}

test('where another version takes back what the app writes, an hour has sixty uploads, not eighteen hundred', () => {
  const own = new OwnWork();
  expect(sentInAnHour(5 * HOUR, own)).toBe(60);
  // A clock that was put back holds up nothing, and neither does what comes every minute.
  expect(own.waits(HOUR)).toBe(0);
  const calm = new OwnWork();
  for (let now = 0; now < HOUR; now += MINUTE) expect(calm.waits(now)).toBe(0);
});
