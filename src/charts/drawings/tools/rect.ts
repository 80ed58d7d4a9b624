import { boxOf, outline, topEdge } from '../geometry/segments';
import { fourCorners, tinted, type Tool } from './tool';

export const rect: Tool = {
  name: 'Прямоугольник',
  icon: 'M5.5 6h13a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2h-13a2 2 0 0 1-2-2V8a2 2 0 0 1 2-2z',
  pts: 2,
  handles: fourCorners,
  figure({ a, b }) {
    const box = boxOf(a, b);
    return { shapes: tinted(outline(box)), spine: topEdge(box) };
  },
};
