import { interpolatePoint, getTopEdge } from '../geometry/segments';
import { forever, getPointHandle, ring, type DrawingTool } from './tool';

export const hline: DrawingTool = {
  name: 'Горизонтальный уровень',
  icon: `M3 12h7M14 12h7${ring(12, 12)}`,
  pts: 1,
  centred: true,
  ignores: 't',
  level: true,
  handles: getPointHandle,
  figure({ a: { y }, view: { plot } }) {
    const labelLine = getTopEdge({ ...plot, top: y });
    return { shapes: [{ kind: 'level', x: plot.left, y }], spine: labelLine, dots: [interpolatePoint(...labelLine)] };
  },
  lasts: forever,
};
