import { getTimeSpan, getEndHandles, ring, createLineFigure, type DrawingTool } from './tool';

export const trend: DrawingTool = {
  name: 'Линия тренда',
  icon: `M6.5 17.5l11-11${ring(5, 19)}${ring(19, 5)}`,
  pts: 2,
  handles: getEndHandles,
  figure: ({ a, b }) => createLineFigure(a, b),
  lasts: getTimeSpan,
};
