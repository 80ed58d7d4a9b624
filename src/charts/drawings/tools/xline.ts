import { extendRayBeyondPlot } from '../geometry/segments';
import { getEndHandles, getUnlimitedTimeSpan, getRingIconPath, createLineFigure, type DrawingTool } from './tool';

export const xline: DrawingTool = {
  name: 'Прямая',
  icon: `M3 21l4-4M10 14l4-4M17 7l4-4${getRingIconPath(8.5, 15.5)}${getRingIconPath(15.5, 8.5)}`,
  pts: 2,
  handles: getEndHandles,
  figure: ({ a, b, coordinates }) =>
    createLineFigure(extendRayBeyondPlot(b, a, coordinates.plot), extendRayBeyondPlot(a, b, coordinates.plot)),
  getAlertTimeRange: getUnlimitedTimeSpan,
};
