import { betweenEnds, bothEnds, ring, straight, type Tool } from './tool';

export const trend: Tool = {
  name: 'Линия тренда',
  icon: `M6.5 17.5l11-11${ring(5, 19)}${ring(19, 5)}`,
  pts: 2,
  handles: bothEnds,
  figure: ({ a, b }) => straight(a, b),
  lasts: betweenEnds,
};
