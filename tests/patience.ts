import { availableParallelism, loadavg } from 'node:os';

/** How many programs share a core: so many times longer everything takes. */
const crowd = Math.min(10, Math.max(1, (loadavg()[0] ?? 0) / availableParallelism()));

/**
 * How long the tests wait, in milliseconds. A wait ends as soon as its thing has come, so a long one costs time only
 * when a test is red, and a small laptop that does other work as well needs it.
 */
export const PATIENCE = 90_000 * crowd;
/** For a whole test, which waits many times. */
export const TEST_PATIENCE = 10 * PATIENCE;
