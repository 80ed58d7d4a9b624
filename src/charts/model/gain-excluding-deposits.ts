/**
 * Returns how much a portfolio gained between two moments, not counting the money that was paid in or out between them.
 * `capital` is the amount that the gain is relative to.
 */
export function computeGainExcludingDeposits(
  valueBefore: number,
  netDeposits: number,
  valueNow: number,
): { change: number; capital: number } {
  // Money that was paid out had been invested until then, so it isn't subtracted.
  return { change: valueNow - (valueBefore + netDeposits), capital: valueBefore + Math.max(0, netDeposits) };
}
