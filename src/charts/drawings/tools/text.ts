import { isInBox, expandBoxByMargin } from '../geometry/segments';
import { getFirstPointHandles, type Shape, type DrawingTool } from './tool';

export const text: DrawingTool = {
  name: 'Текст',
  icon: 'M5 7.5V5h14v2.5M12 5v14M9 19h6',
  pts: 1,
  handles: getFirstPointHandles,
  getGeometry({ drawing, style, a, textMeasurer }) {
    const content = drawing.text ?? '';
    const size = style.textSize;
    const box = {
      left: a.x,
      top: a.y - 0.7 * size,
      right: a.x + textMeasurer.measureWidth(content, size),
      bottom: a.y + 0.7 * size,
    };
    const words: Shape = {
      kind: 'words',
      text: content,
      at: a,
      size,
      baseline: 'middle',
      pen: { color: style.textColor },
    };
    return {
      // A text drawing can still be selected while its text is hidden, so that the user can show it again.
      shapes: drawing.showText === false ? [] : [words],
      near: (press) => (isInBox(press, expandBoxByMargin(box, 4)) ? 0 : Infinity),
      frame: expandBoxByMargin(box, 5, 3),
    };
  },
};
