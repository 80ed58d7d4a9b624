import { rayEnd } from '../geometry/segments';
import { bothEnds, ring, straight, type Tool } from './tool';

export const ray: Tool = {
  name: 'Луч',
  icon: `M6.5 17.5 17 7M15 3.5h5.5V9${ring(5, 19)}`,
  pts: 2,
  handles: bothEnds,
  figure: ({ a, b, view }) => straight(a, rayEnd(a, b, view.plot)),
  lasts: (a, b) => (b.t > a.t ? [a.t, Infinity] : [-Infinity, a.t]),
};
