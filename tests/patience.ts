import { availableParallelism, loadavg } from 'node:os';

/** How many programs share a core: so many times longer everything takes. */
const crowd = Math.min(10, Math.max(1, (loadavg()[0] ?? 0) / availableParallelism()));

/**
 * The whole suite fills every core by itself. Whoever names tests on the command line works on them and wants to hear
 * soon that one is red. The processes that run the tests inherit the answer.
 */
process.env['TESTS_NAMED'] ??= process.argv.some((word) => /^tests\/|\.test\.ts$/.test(word)) ? 'yes' : 'no';
const BASE = process.env['TESTS_NAMED'] === 'yes' ? 20_000 : 90_000;

/**
 * How long the tests wait, in milliseconds. A wait ends as soon as its thing has come, so a long one costs time only
 * when a test is red, and a small laptop that does other work as well needs it.
 */
export const WAIT_TIMEOUT_MS = BASE * crowd;
/** For a whole test, which waits many times. */
export const TEST_TIMEOUT_MS = 10 * WAIT_TIMEOUT_MS;
/** For what may never come, and answers within this on an idle machine. */
export const SHORT_TIMEOUT_MS = 2000 * crowd;
