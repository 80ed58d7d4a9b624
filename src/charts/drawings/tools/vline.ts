import { interpolatePoint } from '../geometry/segments';
import { getPointHandle, ring, type DrawingTool } from './tool';

export const vline: DrawingTool = {
  name: 'Вертикальная линия',
  icon: `M12 3v7M12 14v7${ring(12, 12)}`,
  pts: 1,
  centred: true,
  ignores: 'v',
  handles: getPointHandle,
  figure({ a: { x }, view: { plot } }) {
    const foot = { x, y: plot.bottom };
    const top = { x, y: plot.top };
    return { shapes: [{ kind: 'upright', x }], spine: [foot, top], dots: [interpolatePoint(foot, top)] };
  },
};
