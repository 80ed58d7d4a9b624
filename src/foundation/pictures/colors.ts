type Channels = readonly [red: number, green: number, blue: number];

const HEX = /^#(?:[0-9a-f]{3}|[0-9a-f]{6})$/i;
const RGB = /^rgba?\(\s*(\d{1,3})\s*,\s*(\d{1,3})\s*,\s*(\d{1,3})\s*(?:,\s*\d*\.?\d+\s*)?\)$/i;

function channels(color: string): Channels | null {
  if (HEX.test(color)) {
    const digits = color.length === 4 ? color.replace(/[0-9a-f]/gi, '$&$&') : color;
    return [1, 3, 5].map((at) => parseInt(digits.slice(at, at + 2), 16)) as unknown as Channels;
  }
  const found = RGB.exec(color);
  return found ? [Number(found[1]), Number(found[2]), Number(found[3])] : null;
}

/** Colours come from files and from people too: only what is plainly one may enter a style. */
export function realColor(color: string | null | undefined, fallback: string): string {
  return color && channels(color.trim()) ? color.trim() : fallback;
}

/** The colour with this opacity; without a colour black. */
export function hexA(color: string | null | undefined, alpha: number): string {
  const [red, green, blue] = channels(color?.trim() ?? '') ?? [0, 0, 0];
  return `rgba(${red},${green},${blue},${alpha})`;
}

/** Its darker side, for colours in six hexadecimal digits. */
export function shade(color: string): string {
  const parts = color.length === 7 ? channels(color) : null;
  return parts ? `rgb(${parts.map((part) => Math.round(part * 0.55)).join(',')})` : color;
}
