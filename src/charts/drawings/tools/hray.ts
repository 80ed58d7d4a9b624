import { gap } from '../geometry/segments';
import { getPointHandle, ring, type DrawingTool } from './tool';

export const hray: DrawingTool = {
  name: 'Горизонтальный луч',
  icon: `M7 12h14${ring(5, 12)}`,
  pts: 1,
  centred: true,
  level: true,
  handles: getPointHandle,
  figure: ({ a, view: coordinates }) => ({
    shapes: [{ kind: 'level', ...a }],
    spine: [a, { x: coordinates.plot.right + 40, y: a.y }],
    near: (press) => gap(press, a),
    dots: [a],
  }),
  lasts: (a) => [a.t, Infinity],
};
