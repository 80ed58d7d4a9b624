/*
 * Draws a vertical line over the plot's height at its point's time. Without an alert time range,
 * it can't have alerts.
 */
import { interpolatePoint } from '../geometry/segments';
import { getFirstPointHandles, getIconCirclePath, type DrawingTool } from './tool';

export const vline: DrawingTool = {
  name: 'Вертикальная линия',
  icon: `M12 3v7M12 14v7${getIconCirclePath(12, 12)}`,
  pts: 1,
  centred: true,
  ignoredCoordinate: 'v',
  handles: getFirstPointHandles,
  getGeometry({ a: { x }, coordinates: { plot } }) {
    // The label line starts here, so it runs upwards.
    const foot = { x, y: plot.bottom };
    const top = { x, y: plot.top };
    return { shapes: [{ kind: 'upright', x }], labelLine: [foot, top], dots: [interpolatePoint(foot, top)] };
  },
};
