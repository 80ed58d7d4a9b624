/*
 * Draws a horizontal line across the whole plot at the price of its single point, and lets alerts
 * watch that price at any time.
 */
import { interpolatePoint, getTopEdge } from '../geometry/segments';
import { getUnlimitedTimeSpan, getFirstPointHandles, getIconCirclePath, type DrawingTool } from './tool';

export const hline: DrawingTool = {
  name: 'Горизонтальный уровень',
  icon: `M3 12h7M14 12h7${getIconCirclePath(12, 12)}`,
  pts: 1,
  centred: true,
  ignoredCoordinate: 't',
  level: true,
  handles: getFirstPointHandles,
  getGeometry({ a: { y }, coordinates: { plot } }) {
    // The point's time is ignored, so the dot goes to the middle of the plot.
    const labelLine = getTopEdge({ ...plot, top: y });
    return {
      shapes: [{ kind: 'level', x: plot.left, y }],
      labelLine,
      dots: [interpolatePoint(...labelLine)],
    };
  },
  getAlertTimeRange: getUnlimitedTimeSpan,
};
