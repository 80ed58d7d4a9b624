/** Texts on the card: each is made smaller until it fits its place. */
import { apart, type Surface } from './brush';

const SMALLEST = 8;

export interface Lettering {
  family: string;
  weight: number | 'italic 700';
  size: number;
  color: string;
  /** The widest that it may be. */
  fit?: number;
  align?: CanvasTextAlign;
  /** The point is the text's middle, not its baseline. */
  middle?: boolean;
  spacing?: number;
}

export function spacing(g: Surface, pixels: number): void {
  if ('letterSpacing' in g) g.letterSpacing = `${pixels}px`;
}

/** Sets the font, and answers its size. */
export function fitFont(
  g: Surface,
  text: string,
  weight: number | string,
  size: number,
  widest: number,
  family: string,
): number {
  g.font = `${weight} ${size}px ${family}`;
  const { width } = g.measureText(text);
  if (width <= widest || width <= 0) return size;
  const smaller = Math.max(SMALLEST, (size * widest) / width);
  g.font = `${weight} ${smaller}px ${family}`;
  return smaller;
}

/** How wide the text will be; `then` finds the surface ready to write it. */
export function widthOf(g: Surface, text: string, look: Lettering, then?: () => void): number {
  let width = 0;
  apart(g, () => {
    spacing(g, look.spacing ?? 0);
    fitFont(g, text, look.weight, look.size, look.fit ?? Infinity, look.family);
    width = Math.min(g.measureText(text).width, look.fit ?? Infinity);
    then?.();
  });
  return width;
}

/** Answers how wide it is. What doesn't fit at the smallest size is squeezed. */
export function write(g: Surface, text: string, x: number, y: number, look: Lettering): number {
  return widthOf(g, text, look, () => {
    g.fillStyle = look.color;
    g.textAlign = look.align ?? 'left';
    g.textBaseline = look.middle ? 'middle' : 'alphabetic';
    g.fillText(text, x, y, look.fit);
  });
}
