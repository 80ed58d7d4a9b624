/** The rectangle of a picture on a sprite sheet, in the sheet's pixels. */
export type Cell = readonly [x: number, y: number, width: number, height: number];
