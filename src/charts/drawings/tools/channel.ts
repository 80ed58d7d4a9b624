import { interpolatePoint } from '../geometry/segments';
import type { TimePricePoint, DrawingCoordinates } from '../geometry/coordinates';
import { ends, type Sketch, getChannelWidth } from './drawing';
import { getTimeSpan, getEndHandles, type DrawingTool } from './tool';

/** Returns the channel width (as a price difference) at which the second line goes through a point. */
export function getChannelWidthAt(drawing: Sketch, spot: TimePricePoint, view: DrawingCoordinates): number {
  return spot.v - view.getPriceOnLine(...ends(drawing), spot.t);
}

export const channel: DrawingTool = {
  name: 'Параллельный канал',
  icon: 'M3.5 13 17 4M7 20l13.5-9',
  pts: 3,
  handles(drawing, view) {
    const [a, b] = ends(drawing);
    const t = Math.round(view.timeOf((view.idxOf(a.t) + view.idxOf(b.t)) / 2));
    const spot = { t, v: view.getPriceOnLine(a, b, t) + getChannelWidth(drawing) };
    return [
      ...getEndHandles(drawing),
      { key: 'c', spot, put: (to) => ({ off: getChannelWidthAt(drawing, to, view) }) },
    ];
  },
  figure({ drawing, a, b, view }) {
    const beside = ({ t, v }: TimePricePoint) => view.toScreen({ t, v: v + getChannelWidth(drawing) });
    const [from, to] = ends(drawing);
    const [a2, b2] = [beside(from), beside(to)];
    return {
      shapes: [
        { kind: 'area', points: [a, b, b2, a2, a], pen: { alpha: 0.1 } },
        { kind: 'line', points: [a, b] },
        { kind: 'line', points: [a2, b2] },
        {
          kind: 'line',
          points: [interpolatePoint(a, a2), interpolatePoint(b, b2)],
          pen: { dash: [4, 4], w: 1, alpha: 0.7 },
          guide: true,
        },
      ],
      spine: [a, b],
    };
  },
  lasts: getTimeSpan,
};
