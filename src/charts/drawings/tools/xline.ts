/** The drawing tool for a straight line through two points that continues in both directions. */
import { extendRayBeyondPlot } from '../geometry/segments';
import {
  getEndpointHandles,
  getUnlimitedTimeSpan,
  getIconCirclePath,
  createLineGeometry,
  type DrawingTool,
} from './tool';

export const xline: DrawingTool = {
  name: 'Прямая',
  icon: `M3 21l4-4M10 14l4-4M17 7l4-4${getIconCirclePath(8.5, 15.5)}${getIconCirclePath(15.5, 8.5)}`,
  pts: 2,
  handles: getEndpointHandles,
  getGeometry: ({ a, b, coordinates }) =>
    createLineGeometry(extendRayBeyondPlot(b, a, coordinates.plot), extendRayBeyondPlot(a, b, coordinates.plot)),
  getAlertTimeRange: getUnlimitedTimeSpan,
};
