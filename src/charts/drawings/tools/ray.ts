/*
 * Draws a line from the first point through the second and on past the plot.
 */
import { extendRayBeyondPlot } from '../geometry/segments';
import { getEndpointHandles, getIconCirclePath, createLineGeometry, type DrawingTool } from './tool';

export const ray: DrawingTool = {
  name: 'Луч',
  icon: `M6.5 17.5 17 7M15 3.5h5.5V9${getIconCirclePath(5, 19)}`,
  pts: 2,
  handles: getEndpointHandles,
  getGeometry: ({ a, b, coordinates }) => createLineGeometry(a, extendRayBeyondPlot(a, b, coordinates.plot)),
  // If `b` isn't later than `a`, the range covers the past.
  getAlertTimeRange: (a, b) => (b.t > a.t ? [a.t, Infinity] : [-Infinity, a.t]),
};
