/** The style of a drawing, with defaults for missing or invalid stored values. */
import { clamp } from '../../../foundation/helpers';
import { isFiniteNumber } from '../../../foundation/type-guards';
import { type StoredStyle } from './drawing';

const DEFAULT_COLOR = '#FFB020';
export const LINE_WIDTHS: readonly number[] = [1, 2, 3, 4];
/**
 * The lengths of dashes and gaps for solid, dashed and dotted lines, in pixels for a thin line. A drawing's `dash` is
 * an index in this list.
 */
export const DASH_PATTERNS: readonly (readonly number[])[] = [[], [7, 5], [1.5, 4.5]];
export const TEXT_SIZE_RANGE = { least: 8, most: 72 };

/** The colours that users can choose for drawings: eight rows of ten. */
export const DRAWING_COLORS: readonly string[] = [
  '#FFFFFF #E0E0E0 #BDBDBD #9E9E9E #757575 #616161 #424242 #212121 #111111 #000000',
  '#FF4D5E #FF9800 #FFEB3B #4CAF50 #009688 #00BCD4 #2F80FF #673AB7 #9C27B0 #E91E63',
  '#FFCDD2 #FFE0B2 #FFF9C4 #C8E6C9 #B2DFDB #B2EBF2 #BBDEFB #D1C4E9 #E1BEE7 #F8BBD0',
  '#EF9A9A #FFCC80 #FFF59D #A5D6A7 #80CBC4 #80DEEA #90CAF9 #B39DDB #CE93D8 #F48FB1',
  '#E57373 #FFB74D #FFF176 #81C784 #4DB6AC #4DD0E1 #64B5F6 #9575CD #BA68C8 #F06292',
  '#EF5350 #FFB020 #FFEE58 #66BB6A #26A69A #26C6DA #42A5F5 #7E57C2 #AB47BC #EC407A',
  '#C62828 #EF6C00 #F9A825 #2E7D32 #00897B #00838F #1565C0 #4527A0 #6A1B9A #AD1457',
  '#7F1D1D #BF360C #F57F17 #1B5E20 #004D40 #006064 #0D47A1 #311B92 #4A148C #880E4F',
].flatMap((row) => row.split(' '));

export const STYLE_FIELDS = ['color', 'w', 'dash', 'opacity', 'textColor', 'textSize'] as const;

export type DrawingStyle = Required<StoredStyle>;

export function isHexColor(value: unknown): value is string {
  return typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value);
}

export function getDrawingStyle(stored: StoredStyle): DrawingStyle {
  const color = isHexColor(stored.color) ? stored.color : DEFAULT_COLOR;
  const w = LINE_WIDTHS.find((width) => width === stored.w) ?? 2;
  return {
    color,
    w,
    dash: stored.dash === 1 || stored.dash === 2 ? stored.dash : 0,
    opacity: isFiniteNumber(stored.opacity) ? clamp(stored.opacity, 0, 1) : 1,
    textColor: isHexColor(stored.textColor) ? stored.textColor : color,
    textSize: isFiniteNumber(stored.textSize)
      ? clamp(stored.textSize, TEXT_SIZE_RANGE.least, TEXT_SIZE_RANGE.most)
      : 13 + (w - 2) * 2,
  };
}

/** Returns the dash pattern, which is longer for thicker lines. */
export function getDashPattern({ dash: dashIndex, w: lineWidth }: DrawingStyle): number[] {
  return (DASH_PATTERNS[dashIndex] ?? []).map((length) => length * Math.max(1, 0.7 * lineWidth));
}
