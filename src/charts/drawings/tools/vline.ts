import { along } from '../geometry/segments';
import { onlyPoint, ring, type Tool } from './tool';

export const vline: Tool = {
  name: 'Вертикальная линия',
  icon: `M12 3v7M12 14v7${ring(12, 12)}`,
  pts: 1,
  centred: true,
  ignores: 'v',
  handles: onlyPoint,
  figure({ a: { x }, view: { plot } }) {
    const foot = { x, y: plot.bottom };
    const top = { x, y: plot.top };
    return { shapes: [{ kind: 'upright', x }], spine: [foot, top], dots: [along(foot, top)] };
  },
};
