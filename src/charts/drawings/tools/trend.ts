import { getTimeSpan, getEndHandles, getRingIconPath, createLineFigure, type DrawingTool } from './tool';

export const trend: DrawingTool = {
  name: 'Линия тренда',
  icon: `M6.5 17.5l11-11${getRingIconPath(5, 19)}${getRingIconPath(19, 5)}`,
  pts: 2,
  handles: getEndHandles,
  figure: ({ a, b }) => createLineFigure(a, b),
  getAlertTimeRange: getTimeSpan,
};
