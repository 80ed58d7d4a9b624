/** The smallest split makes five shares of four. */
const OTHER_UNITS = 1.2;

/**
 * Whether a share's price is too far from a known one, or from a day's lowest and highest, for trading alone: it was
 * split between them, and one of the two counts in other units.
 */
export function isInOtherUnits(price: number, low: number, high = low): boolean {
  return price > high * OTHER_UNITS || price < low / OTHER_UNITS;
}
