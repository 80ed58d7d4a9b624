/** Measures and draws the texts of the trade card. A text that is too wide for its place gets a smaller font. */
import { withSavedState, type CardContext } from './canvas';

const SMALLEST = 8;

export interface TextStyle {
  family: string;
  weight: number | 'italic 700';
  size: number;
  color: string;
  /** The greatest width of the text. */
  fit?: number;
  align?: CanvasTextAlign;
  /** Whether the `y` at which the text is drawn is the middle of its height instead of its baseline. */
  middle?: boolean;
  spacing?: number;
}

export function setLetterSpacing(context: CardContext, pixels: number): void {
  if ('letterSpacing' in context) context.letterSpacing = `${pixels}px`;
}

/**
 * Sets the largest font size, up to `size`, at which the text isn't wider than `widest`, and returns it. Texts aren't
 * made smaller than `SMALLEST`, even if they don't fit.
 */
export function fitFont(
  context: CardContext,
  text: string,
  weight: number | string,
  size: number,
  widest: number,
  family: string,
): number {
  context.font = `${weight} ${size}px ${family}`;
  const { width } = context.measureText(text);
  if (width <= widest || width <= 0) return size;
  const smaller = Math.max(SMALLEST, (size * widest) / width);
  context.font = `${weight} ${smaller}px ${family}`;
  return smaller;
}

/** Returns the text's width. `then` is called while the font is still set, so that it can write the text. */
export function measureText(context: CardContext, text: string, look: TextStyle, then?: () => void): number {
  let width = 0;
  withSavedState(context, () => {
    setLetterSpacing(context, look.spacing ?? 0);
    fitFont(context, text, look.weight, look.size, look.fit ?? Infinity, look.family);
    width = Math.min(context.measureText(text).width, look.fit ?? Infinity);
    then?.();
  });
  return width;
}

/** Writes the text and returns its width. A text that doesn't fit even at the smallest size is squeezed. */
export function drawText(context: CardContext, text: string, x: number, y: number, look: TextStyle): number {
  return measureText(context, text, look, () => {
    context.fillStyle = look.color;
    context.textAlign = look.align ?? 'left';
    context.textBaseline = look.middle ? 'middle' : 'alphabetic';
    context.fillText(text, x, y, look.fit);
  });
}
