import { rayEnd } from '../geometry/segments';
import { getEndHandles, forever, ring, createLineFigure, type DrawingTool } from './tool';

export const xline: DrawingTool = {
  name: 'Прямая',
  icon: `M3 21l4-4M10 14l4-4M17 7l4-4${ring(8.5, 15.5)}${ring(15.5, 8.5)}`,
  pts: 2,
  handles: getEndHandles,
  figure: ({ a, b, view: coordinates }) =>
    createLineFigure(rayEnd(b, a, coordinates.plot), rayEnd(a, b, coordinates.plot)),
  lasts: forever,
};
