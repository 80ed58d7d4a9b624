/*
 * Draws a filled box with two opposite corners at the drawing's points; its label runs along the
 * top edge.
 */
import { createBox, getClosedBoxOutline, getTopEdge } from '../geometry/segments';
import { getCornerHandles, createOutlinedArea, type DrawingTool } from './tool';

export const rect: DrawingTool = {
  name: 'Прямоугольник',
  icon: 'M5.5 6h13a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2h-13a2 2 0 0 1-2-2V8a2 2 0 0 1 2-2z',
  pts: 2,
  handles: getCornerHandles,
  getGeometry({ a, b }) {
    const box = createBox(a, b);
    // The outline stays clickable, unlike that of the ellipse.
    return { shapes: createOutlinedArea(getClosedBoxOutline(box)), labelLine: getTopEdge(box) };
  },
};
