/** The wallpaper stands a figure on the line at 86 % of its height. */
export const PORTRAIT = { width: 700, height: 440, ground: 378 };

/** The candles behind the duel stand 14 % above the bottom; the animals a step in front of them. */
export const DUEL = { width: 704, height: 320, ground: 282, frames: 20 };
