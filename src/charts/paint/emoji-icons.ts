/** Paints emoji in labels as icons, because a device without an emoji font would show an empty box. */

/** The icons that replace emoji, as SVG paths about ten pixels high and centred at 0. */
const EMOJI_PATHS = {
  '🔔': 'M-4.2 2.4-3 .8V-1.4a3 3 0 0 1 6 0V.8L4.2 2.4zM-1.3 3.7a1.3 1.3 0 1 0 2.6 0a1.3 1.3 0 1 0-2.6 0',
  '⚡': 'M1.4-5.2-3.4.9h2.8l-.8 4.3L3.4-.9H.6z',
};
type IconEmoji = keyof typeof EMOJI_PATHS;

export const EMOJI_ICON_WIDTH = 14;

/**
 * Splits a label into its leading emoji and the remaining text. If the label doesn't begin with an emoji that has an
 * icon here, returns null and the whole label.
 */
export function splitLeadingEmoji(label: string): [sign: IconEmoji | null, words: string] {
  const emoji = (Object.keys(EMOJI_PATHS) as IconEmoji[]).find((each) => label.startsWith(each));
  return emoji ? [emoji, label.slice(emoji.length).trimStart()] : [null, label];
}

export function paintEmojiIcon(
  ctx: CanvasRenderingContext2D,
  emoji: IconEmoji,
  x: number,
  y: number,
  color: string,
): void {
  ctx.save();
  ctx.translate(x, y);
  ctx.fillStyle = color;
  // oxlint-disable-next-line unicorn/no-array-fill-with-reference-type -- a canvas, not a list
  ctx.fill(new Path2D(EMOJI_PATHS[emoji]));
  ctx.restore();
}
