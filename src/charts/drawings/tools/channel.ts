/*
 * Defines the parallel channel as a line between two ends and a second line shifted from it by a
 * price difference. The width is kept as this offset, not as a third point, so moving an end
 * leaves the width unchanged. The third handle and the geometry both derive the second line from
 * the offset, and dragging that handle turns a point back into an offset.
 */
import { interpolatePoint } from '../geometry/segments';
import type { TimePricePoint, DrawingCoordinates } from '../geometry/coordinates';
import { getDrawingEnds, type DrawingSketch, getChannelPriceOffset } from './drawing';
import { getTimeSpan, getEndpointHandles, type DrawingTool } from './tool';

/** Returns the channel width (as a price difference) at which the second line goes through a point. */
export function getChannelPriceOffsetThroughPoint(
  drawing: DrawingSketch,
  point: TimePricePoint,
  coordinates: DrawingCoordinates,
): number {
  // If the first line is at 100 at the point's time and the point is at 104, the offset is 4. A
  // point below the line gives a negative offset.
  return point.v - coordinates.getPriceOnLine(...getDrawingEnds(drawing), point.t);
}

export const channel: DrawingTool = {
  name: 'Параллельный канал',
  icon: 'M3.5 13 17 4M7 20l13.5-9',
  pts: 3,
  handles(drawing, coordinates) {
    const [a, b] = getDrawingEnds(drawing);
    // The middle is taken between the indexes of the ends, not between their times: indexes 10 and
    // 20 give the time at 15.
    const t = Math.round(coordinates.timeOf((coordinates.idxOf(a.t) + coordinates.idxOf(b.t)) / 2));
    const point = { t, v: coordinates.getPriceOnLine(a, b, t) + getChannelPriceOffset(drawing) };
    return [
      ...getEndpointHandles(drawing),
      {
        key: 'c',
        point,
        // Dragging this handle changes just the offset, so both ends of the first line stay in
        // place.
        getMovedPoints: (to) => ({ off: getChannelPriceOffsetThroughPoint(drawing, to, coordinates) }),
      },
    ];
  },
  getGeometry({ drawing, a, b, coordinates }) {
    // The offset is added to the price before the conversion to screen coordinates, so both ends
    // are shifted by the same price difference.
    const getPointOnSecondLine = ({ t, v }: TimePricePoint) =>
      coordinates.toScreen({ t, v: v + getChannelPriceOffset(drawing) });
    const [from, to] = getDrawingEnds(drawing);
    const [a2, b2] = [getPointOnSecondLine(from), getPointOnSecondLine(to)];
    // The area's corners go round the outline. With `a2` before `b2`, its sides would cross.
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
      labelLine: [a, b],
    };
  },
  getAlertTimeRange: getTimeSpan,
};
