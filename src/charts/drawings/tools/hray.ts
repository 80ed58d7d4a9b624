/** The drawing tool for a horizontal line that starts at one point and continues to the right. */
import { getDistance } from '../geometry/segments';
import { getFirstPointHandles, getIconCirclePath, type DrawingTool } from './tool';

export const hray: DrawingTool = {
  name: 'Горизонтальный луч',
  icon: `M7 12h14${getIconCirclePath(5, 12)}`,
  pts: 1,
  centred: true,
  level: true,
  handles: getFirstPointHandles,
  getGeometry: ({ a, coordinates }) => ({
    shapes: [{ kind: 'level', ...a }],
    labelLine: [a, { x: coordinates.plot.right + 40, y: a.y }],
    near: (press) => getDistance(press, a),
    dots: [a],
  }),
  getAlertTimeRange: (a) => [a.t, Infinity],
};
