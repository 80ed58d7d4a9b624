/**
 * Returns how much a portfolio's value or a price has changed, not counting `netDeposits`, the money that was paid into
 * the portfolio minus the money paid out. For a price, `netDeposits` is 0. `capital` is the amount that the change is
 * relative to.
 */
export function computeGainExcludingDeposits(
  valueBefore: number,
  netDeposits: number,
  valueNow: number,
): { change: number; capital: number } {
  // Money that was paid out had been invested until then, so it isn't subtracted from the capital.
  return { change: valueNow - (valueBefore + netDeposits), capital: valueBefore + Math.max(0, netDeposits) };
}
