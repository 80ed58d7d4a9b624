/** The size of a single animal's picture. The app places its feet at 86 % of the height. */
export const PORTRAIT = { width: 700, height: 440, ground: 378 };

/**
 * The size of the picture with both animals. The candles behind them stand 14 % above its lower edge, the animals a
 * little lower.
 */
export const DUEL = { width: 704, height: 320, ground: 282, frames: 20 };
