import { rayEnd } from '../geometry/segments';
import { getEndHandles, ring, createLineFigure, type DrawingTool } from './tool';

export const ray: DrawingTool = {
  name: 'Луч',
  icon: `M6.5 17.5 17 7M15 3.5h5.5V9${ring(5, 19)}`,
  pts: 2,
  handles: getEndHandles,
  figure: ({ a, b, view: coordinates }) => createLineFigure(a, rayEnd(a, b, coordinates.plot)),
  lasts: (a, b) => (b.t > a.t ? [a.t, Infinity] : [-Infinity, a.t]),
};
