import { rayEnd } from '../geometry/segments';
import { bothEnds, forever, ring, straight, type Tool } from './tool';

export const xline: Tool = {
  name: 'Прямая',
  icon: `M3 21l4-4M10 14l4-4M17 7l4-4${ring(8.5, 15.5)}${ring(15.5, 8.5)}`,
  pts: 2,
  handles: bothEnds,
  figure: ({ a, b, view }) => straight(rayEnd(b, a, view.plot), rayEnd(a, b, view.plot)),
  lasts: forever,
};
