import { getTimeSpan, getEndpointHandles, createArrowHead, createLineGeometry, type DrawingTool } from './tool';

/** The angle between the shaft and each side of the arrow's head, in radians. */
const HEAD_ANGLE = 0.42;

export const arrow: DrawingTool = {
  name: 'Стрелка',
  icon: 'M4.5 19.5 15 9M19.5 4.5l-2 7-5-5z',
  pts: 2,
  handles: getEndpointHandles,
  getGeometry({ a, b, style }) {
    const shaft = createLineGeometry(a, b);
    const side = 9 + 2 * style.w;
    const tip = createArrowHead(
      b,
      Math.atan2(b.y - a.y, b.x - a.x),
      side * Math.cos(HEAD_ANGLE),
      2 * side * Math.sin(HEAD_ANGLE),
    );
    return { ...shaft, shapes: [...shaft.shapes, tip] };
  },
  getAlertTimeRange: getTimeSpan,
};
