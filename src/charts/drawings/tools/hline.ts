import { along, topEdge } from '../geometry/segments';
import { forever, onlyPoint, ring, type Tool } from './tool';

export const hline: Tool = {
  name: 'Горизонтальный уровень',
  icon: `M3 12h7M14 12h7${ring(12, 12)}`,
  pts: 1,
  centred: true,
  ignores: 't',
  level: true,
  handles: onlyPoint,
  figure({ a: { y }, view: { plot } }) {
    const spine = topEdge({ ...plot, top: y });
    return { shapes: [{ kind: 'level', x: plot.left, y }], spine, dots: [along(...spine)] };
  },
  lasts: forever,
};
