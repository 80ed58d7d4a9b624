/** Checks changes of a drawing. A change with one invalid value is rejected as a whole. */
import { isFiniteNumber } from '../../../foundation/type-guards';
import { normalizeDrawingText, type Drawing, isBrushPath, isTimePricePoint, type DrawingPatch } from '../tools/drawing';
import { DASH_PATTERNS, isHexColor, TEXT_SIZE_RANGE, LINE_WIDTHS } from '../tools/drawing-style';

type ValueCheck = (value: unknown) => boolean;

/**
 * Both ends are included, so an opacity may be exactly 0 or 1. With Infinity as `max`, as for
 * `minTf` and `maxTf`, only the lower end limits the value.
 */
const isBetween =
  (min: number, max: number): ValueCheck =>
  (value) =>
    isFiniteNumber(value) && value >= min && value <= max;

const CHECKS: Readonly<Record<keyof DrawingPatch, ValueCheck>> = {
  a: isTimePricePoint,
  b: isTimePricePoint,
  pts: isBrushPath,
  off: isFiniteNumber,
  color: isHexColor,
  textColor: isHexColor,
  opacity: isBetween(0, 1),
  textSize: isBetween(TEXT_SIZE_RANGE.least, TEXT_SIZE_RANGE.most),
  w: (value) => LINE_WIDTHS.some((width) => width === value),
  dash: (value) => DASH_PATTERNS.some((_, index) => index === value),
  minTf: isBetween(0, Infinity),
  maxTf: isBetween(0, Infinity),
  text: (value) => typeof value === 'string',
  showText: (value) => typeof value === 'boolean',
  lock: (value) => typeof value === 'boolean',
};

/**
 * Returns a clean copy of the change. Returns null if a value is invalid, or if the change would move a locked drawing.
 */
export function copyDrawingPatchIfValid(
  drawing: Drawing,
  requested: DrawingPatch,
  arePointsLocked: boolean,
): DrawingPatch | null {
  // An undefined value counts as not requested and is left out, while null goes through its
  // field's check like any other value.
  const fields = Object.entries(CHECKS).flatMap(([name, isValid]) => {
    const value = requested[name as keyof DrawingPatch];
    return value === undefined ? [] : [{ name, value, good: isValid(value) }];
  });
  if (!fields.every(({ good }) => good)) return null;
  // Points and brush paths are objects, so they are cloned: later changes to the request don't
  // reach the returned patch.
  const patch: DrawingPatch = Object.fromEntries(fields.map(({ name, value }) => [name, structuredClone(value)]));
  // The chain finds the first requested field among those that place the drawing. Colour, text and
  // `lock` itself can still change while the points are locked.
  if (arePointsLocked && (patch.a ?? patch.b ?? patch.pts ?? patch.off) !== undefined) return null;
  if (patch.text !== undefined) patch.text = normalizeDrawingText(patch.text);
  // Tested after normalizing, so a text that only becomes empty there is rejected too. If the text
  // isn't being changed, it is undefined here and passes.
  if (drawing.type === 'text' && patch.text === '') return null;
  const { minTf = 0, maxTf = 0 } = { ...drawing, ...patch };
  return maxTf > 0 && minTf > maxTf ? null : patch;
}
