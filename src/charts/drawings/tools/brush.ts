import { MAX_BRUSH_POINTS } from './drawing';
import { getIconCirclePath, type DrawingTool } from './tool';

/** Returns at most as many points as a stored stroke can have, evenly selected, including the first and the last. */
export function limitBrushPoints<P>(points: P[]): P[] {
  if (points.length <= MAX_BRUSH_POINTS) return points;
  const stride = (points.length - 1) / (MAX_BRUSH_POINTS - 1);
  const kept = new Set(Array.from({ length: MAX_BRUSH_POINTS }, (_, at) => Math.round(at * stride)));
  return points.filter((_, at) => kept.has(at));
}

export const brush: DrawingTool = {
  name: 'Кисть',
  icon: `M5.7 16C7 10 9 6.5 11 7.5s-.5 8 2.5 8.5 4.5-6 7-10${getIconCirclePath(5, 18)}`,
  pts: 'path',
  handles: () => [],
  getGeometry: ({ drawing, a, b, coordinates }) => ({
    shapes: [{ kind: 'line', points: (drawing.pts ?? []).map((point) => coordinates.toScreen(point)) }],
    labelLine: [a, b],
    dots: [a, b],
  }),
};
