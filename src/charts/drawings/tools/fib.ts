/** The drawing tool for Fibonacci retracement levels between two prices. */
import { formatWithAdaptiveDecimals } from '../../model/short-numbers';
import { getTopEdge } from '../geometry/segments';
import { getDrawingEnds } from './drawing';
import { getEndpointHandles, type Shape, type DrawingTool } from './tool';

const FIB_RATIOS = [0, 0.236, 0.382, 0.5, 0.618, 0.786, 1];
/** The order in which Fibonacci levels get labels when there isn't room for all. */
const LABEL_PRIORITY = [0, 1, 0.618, 0.382, 0.5, 0.236, 0.786];

/**
 * Returns the ratios whose labels fit without overlapping. `height` is the distance in pixels between the levels 0 and
 * 1.
 */
function selectLabelledRatios(height: number, textSize: number): number[] {
  const labelled: number[] = [];
  for (const ratio of LABEL_PRIORITY)
    if (labelled.every((other) => Math.abs(other - ratio) * height >= textSize)) labelled.push(ratio);
  return labelled;
}

export const fib: DrawingTool = {
  name: 'Уровни Фибоначчи',
  icon: 'M3.5 4.5h17M3.5 9.5h17M3.5 14.5h17M3.5 19.5h17M6.5 17.3l.6-.6M11.7 12.3l.6-.6M16.9 7.3l.6-.6',
  pts: 2,
  handles: getEndpointHandles,
  getGeometry({ drawing, a, b, coordinates, textMeasurer: { size } }) {
    const [from, to] = getDrawingEnds(drawing);
    const x = Math.min(a.x, b.x);
    const labelled = selectLabelledRatios(Math.abs(b.y - a.y), size);
    const level = (ratio: number): Shape[] => {
      const price = from.v + (to.v - from.v) * ratio;
      const y = coordinates.layout.Y(price);
      const line: Shape = { kind: 'level', x, y, pen: { alpha: Number.isInteger(ratio) ? 0.95 : 0.7 } };
      if (!labelled.includes(ratio)) return [line];
      const at = { x: x + 4, y: Math.round(y) - 1.5 };
      return [
        line,
        {
          kind: 'words',
          text: `${ratio} · ${formatWithAdaptiveDecimals(price)}`,
          at,
          size,
          baseline: 'bottom',
          plain: true,
        },
      ];
    };
    return {
      shapes: [...FIB_RATIOS.flatMap(level), { kind: 'line', points: [a, b], pen: { dash: [3, 3], w: 1, alpha: 0.5 } }],
      labelLine: getTopEdge({ ...coordinates.plot, left: x, top: b.y }),
    };
  },
};
