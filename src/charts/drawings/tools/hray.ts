import { gap } from '../geometry/segments';
import { onlyPoint, ring, type Tool } from './tool';

export const hray: Tool = {
  name: 'Горизонтальный луч',
  icon: `M7 12h14${ring(5, 12)}`,
  pts: 1,
  centred: true,
  level: true,
  handles: onlyPoint,
  figure: ({ a, view }) => ({
    shapes: [{ kind: 'level', ...a }],
    spine: [a, { x: view.plot.right + 40, y: a.y }],
    near: (press) => gap(press, a),
    dots: [a],
  }),
  lasts: (a) => [a.t, Infinity],
};
