import { getTimeSpan, getEndHandles, head, createLineFigure, type DrawingTool } from './tool';

/** The angle between the shaft and each side of the arrow's head, in radians. */
const SPREAD = 0.42;

export const arrow: DrawingTool = {
  name: 'Стрелка',
  icon: 'M4.5 19.5 15 9M19.5 4.5l-2 7-5-5z',
  pts: 2,
  handles: getEndHandles,
  figure({ a, b, style }) {
    const shaft = createLineFigure(a, b);
    const side = 9 + 2 * style.w;
    const tip = head(b, Math.atan2(b.y - a.y, b.x - a.x), side * Math.cos(SPREAD), 2 * side * Math.sin(SPREAD));
    return { ...shaft, shapes: [...shaft.shapes, tip] };
  },
  lasts: getTimeSpan,
};
