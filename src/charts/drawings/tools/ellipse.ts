import { clamp } from '../../../foundation/helpers';
import { interpolatePoint, createBox, getTopEdge } from '../geometry/segments';
import { getCornerHandles, createOutlinedArea, type DrawingTool } from './tool';

export const ellipse: DrawingTool = {
  name: 'Эллипс',
  icon: 'M3 12a9 6.5 0 1 0 18 0a9 6.5 0 1 0-18 0',
  pts: 2,
  handles: getCornerHandles,
  getGeometry({ a, b }) {
    const centre = interpolatePoint(a, b);
    const rx = Math.max(1, Math.abs(b.x - a.x) / 2);
    const ry = Math.max(1, Math.abs(b.y - a.y) / 2);
    // Straight segments can be clipped to the plot. With this number of segments the outline is within a tenth of a
    // pixel of the ellipse.
    const pieces = 4 * clamp(Math.ceil(2 * Math.sqrt(Math.max(rx, ry))), 8, 180);
    const points = Array.from({ length: pieces + 1 }, (_, at) => {
      const angle = (2 * Math.PI * (at % pieces)) / pieces;
      return { x: centre.x + rx * Math.cos(angle), y: centre.y + ry * Math.sin(angle) };
    });
    return {
      shapes: createOutlinedArea(points, true),
      labelLine: getTopEdge(createBox(a, b)),
      near({ x, y }) {
        const [wide, high] = [Math.max(2, rx), Math.max(2, ry)];
        return Math.abs(Math.hypot((x - centre.x) / wide, (y - centre.y) / high) - 1) * Math.min(wide, high);
      },
    };
  },
};
