/** A sprite's rectangle on its sheet, in the sheet's pixels. */
export type Cell = readonly [x: number, y: number, width: number, height: number];
