/*
 * Draws a straight segment between two points; alerts watch it only between their times, whichever
 * point comes first.
 */
import { getTimeSpan, getEndpointHandles, getIconCirclePath, createLineGeometry, type DrawingTool } from './tool';

export const trend: DrawingTool = {
  name: 'Линия тренда',
  icon: `M6.5 17.5l11-11${getIconCirclePath(5, 19)}${getIconCirclePath(19, 5)}`,
  pts: 2,
  handles: getEndpointHandles,
  getGeometry: ({ a, b }) => createLineGeometry(a, b),
  getAlertTimeRange: getTimeSpan,
};
