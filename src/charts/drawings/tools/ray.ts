import { extendRayBeyondPlot } from '../geometry/segments';
import { getEndHandles, getRingIconPath, createLineFigure, type DrawingTool } from './tool';

export const ray: DrawingTool = {
  name: 'Луч',
  icon: `M6.5 17.5 17 7M15 3.5h5.5V9${getRingIconPath(5, 19)}`,
  pts: 2,
  handles: getEndHandles,
  figure: ({ a, b, coordinates }) => createLineFigure(a, extendRayBeyondPlot(a, b, coordinates.plot)),
  getAlertTimeRange: (a, b) => (b.t > a.t ? [a.t, Infinity] : [-Infinity, a.t]),
};
