import { html, type Markup } from '../text/markup';

declare const CHECKED: unique symbol;

/**
 * A text that is surely a colour, because it is written in the code or was checked by `sanitizeColor`. Colours from a
 * diary or a file are of type `string`.
 */
export type Color = `#${string}` | (string & { readonly [CHECKED]: true });

/** The colour of anything that has none of its own. */
export const GREY: Color = '#8FA1C4';

type Channels = readonly [red: number, green: number, blue: number];

const HEX = /^#(?:[0-9a-f]{3}|[0-9a-f]{6})$/i;
const RGB = /^rgba?\(\s*(\d{1,3})\s*,\s*(\d{1,3})\s*,\s*(\d{1,3})\s*(?:,\s*\d*\.?\d+\s*)?\)$/i;

function parseColorChannels(color: string): Channels | null {
  if (HEX.test(color)) {
    const digits = color.length === 4 ? color.replace(/[0-9a-f]/gi, '$&$&') : color;
    return [1, 3, 5].map((at) => parseInt(digits.slice(at, at + 2), 16)) as unknown as Channels;
  }
  const found = RGB.exec(color);
  return found ? [Number(found[1]), Number(found[2]), Number(found[3])] : null;
}

/**
 * Checks a colour that comes from a file or from another user, and returns `fallback` if it is invalid. Call this
 * function before inserting such a colour into a style: `style="--c:${sanitizeColor(category.color)}"`. Functions that
 * draw with a colour take a `Color`.
 */
export function sanitizeColor(color: unknown, fallback: Color = GREY): Color {
  return typeof color === 'string' && parseColorChannels(color.trim()) ? (color.trim() as Color) : fallback;
}

/** The small coloured square before the name of a category, an asset or a kind of operation. */
export function renderColorSwatch(color: Color): Markup {
  return html`<i class="sw" style="background:${color}"></i>`;
}

/** Returns the colour with the opacity `alpha` from 0 to 1. A missing or invalid colour becomes black. */
export function addAlpha(color: string | null | undefined, alpha: number): string {
  const [red, green, blue] = parseColorChannels(color?.trim() ?? '') ?? [0, 0, 0];
  return `rgba(${red},${green},${blue},${alpha})`;
}

/** A darker shade of a colour in six hexadecimal digits; any other text is returned unchanged. */
export function darkenColor(color: string): string {
  const parts = color.length === 7 ? parseColorChannels(color) : null;
  return parts ? `rgb(${parts.map((part) => Math.round(part * 0.55)).join(',')})` : color;
}

/**
 * The hue in degrees (red 0, green 120, blue 240) of a colour in six hexadecimal digits; null for a grey and for any
 * other text.
 */
export function getHue(color: string): number | null {
  const [red, green, blue] = parseColorChannels(/^#?([0-9a-f]{6})$/i.exec(color)?.[1]?.padStart(7, '#') ?? '') ?? [
    0, 0, 0,
  ];
  const most = Math.max(red, green, blue);
  const spread = most - Math.min(red, green, blue);
  if (spread === 0) return null;
  if (most === red) return (((green - blue) / spread + 6) % 6) * 60;
  return (most === green ? (blue - red) / spread + 2 : (red - green) / spread + 4) * 60;
}

/** Black or white, whichever is readable on this background colour. */
export function getContrastTextColor(backgroundColor: string): string {
  const [red, green, blue] = parseColorChannels(backgroundColor) ?? [0, 0, 0];
  return (0.299 * red + 0.587 * green + 0.114 * blue) / 255 > 0.6 ? '#111' : '#fff';
}
