/**
 * How long the tests wait, in milliseconds. A wait ends as soon as its thing has come, so a long one costs time
 * only when a test is red, and a small laptop that does other work as well needs it.
 */
export const PATIENCE = 120_000;
/** For a whole test, which waits many times. */
export const TEST_PATIENCE = 15 * 60_000;
