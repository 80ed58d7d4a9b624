/** Checks changes of a drawing. A change with one invalid value is rejected as a whole. */
import { isNumber } from '../../../foundation/type-guards';
import { cleanLabelText, type Drawing, isPath, isTimePricePoint, type DrawingPatch } from '../tools/drawing';
import { DASHES, isColor, TEXT_SIZES, WIDTHS } from '../tools/style';

type Check = (value: unknown) => boolean;

const within =
  (min: number, max: number): Check =>
  (value) =>
    isNumber(value) && value >= min && value <= max;

/**
 * Keyed by every field of DrawingPatch, so a field added to that type doesn't compile until it has
 * a check here. `checked` reads only these names, so other keys in a request never reach the
 * patch.
 */
const CHECKS: Readonly<Record<keyof DrawingPatch, Check>> = {
  a: isTimePricePoint,
  b: isTimePricePoint,
  pts: isPath,
  off: isNumber,
  color: isColor,
  textColor: isColor,
  opacity: within(0, 1),
  textSize: within(TEXT_SIZES.least, TEXT_SIZES.most),
  w: (value) => WIDTHS.some((width) => width === value),
  // A dash is stored as its index in DASHES: with three entries the numbers 0, 1 and 2 pass, but
  // not the string '1'.
  dash: (value) => DASHES.some((_, index) => index === value),
  minTf: within(0, Infinity),
  maxTf: within(0, Infinity),
  text: (value) => typeof value === 'string',
  showText: (value) => typeof value === 'boolean',
  lock: (value) => typeof value === 'boolean',
};

/** Returns a clean copy of the change, or null if one of its values is invalid. */
export function checked(drawing: Drawing, requested: DrawingPatch, isLocked: boolean): DrawingPatch | null {
  const fields = Object.entries(CHECKS).flatMap(([name, isValid]) => {
    const value = requested[name as keyof DrawingPatch];
    return value === undefined ? [] : [{ name, value, good: isValid(value) }];
  });
  if (!fields.every(({ good }) => good)) return null;
  const patch: DrawingPatch = Object.fromEntries(fields.map(({ name, value }) => [name, structuredClone(value)]));
  if (isLocked && (patch.a ?? patch.b ?? patch.pts ?? patch.off) !== undefined) return null;
  if (patch.text !== undefined) patch.text = cleanLabelText(patch.text);
  if (drawing.type === 'text' && patch.text === '') return null;
  // The bounds are compared as they would be after the change, so a request with only `maxTf` is
  // still measured against the drawing's own `minTf`: 3600000 stored and 1800000 requested gives
  // null. A `maxTf` of 0 means no upper bound.
  const { minTf = 0, maxTf = 0 } = { ...drawing, ...patch };
  return maxTf > 0 && minTf > maxTf ? null : patch;
}
