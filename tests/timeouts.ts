/** How long tests wait, depending on how busy the machine is. */
import { availableParallelism, loadavg } from 'node:os';

/**
 * How many running programs share a processor core, from 1 to 10. The timeouts are multiplied by this number, because
 * each program takes that much longer.
 */
const slowdown = Math.min(10, Math.max(1, (loadavg()[0] ?? 0) / availableParallelism()));

/**
 * Whether single tests are named on the command line. They get a shorter timeout, so that a failure shows soon; the
 * whole suite keeps every core busy and needs a longer one.
 * The result is stored in the environment because the processes that run the tests inherit it.
 */
process.env['TESTS_NAMED'] ??= process.argv.some((word) => /^tests\/|\.test\.ts$/.test(word)) ? 'yes' : 'no';
const BASE = process.env['TESTS_NAMED'] === 'yes' ? 20_000 : 90_000;

/**
 * How long to wait for something, in milliseconds. A wait ends as soon as the condition is met, so a long timeout costs
 * time only when a test fails.
 */
export const WAIT_TIMEOUT_MS = BASE * slowdown;
/** The timeout of a whole test, which has many waits. */
export const TEST_TIMEOUT_MS = 10 * WAIT_TIMEOUT_MS;
/** How many milliseconds to wait before a test concludes that something won't happen. */
export const SHORT_TIMEOUT_MS = 2000 * slowdown;
