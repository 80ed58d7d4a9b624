/** Tests how a sparkline, the small chart beside a figure, is drawn on its canvas. */
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';

declare const QZ: Required<Namespace>;

test('a sparkline has the device’s resolution, the line’s colour and a fading area', async () => {
  const page = await openInBrowser();
  const seen = await page.evaluate(() => {
    const canvas = document.createElement('canvas');
    canvas.style.cssText = 'position:fixed;left:0;top:0;width:60px;height:20px';
    document.body.append(canvas);
    const pixel = (x: number, y: number): number[] => {
      const ratio = devicePixelRatio;
      return [
        ...(canvas.getContext('2d')?.getImageData(Math.round(x * ratio), Math.round(y * ratio), 1, 1).data ?? []),
      ];
    };
    const { charts } = QZ;
    charts.spark(canvas, [5, 5], '#ff0000');
    const area = [pixel(30, 4), pixel(30, 10), pixel(30, 13), pixel(30, 19)];
    charts.spark(canvas, [5, 5], '#ff0000', { area: false });
    const alone = pixel(30, 13);
    charts.spark(canvas, [5], '#ff0000');
    return {
      sharp: canvas.width === Math.round(60 * devicePixelRatio),
      area,
      alone,
      blank: pixel(30, 10),
      record: (canvas as { _spk?: unknown })._spk,
    };
  });
  const [above, line, under, bottom] = seen.area.map(([red, , , alpha = 0]) => (red ? alpha : 0));
  expect(line).toBeGreaterThan(200);
  expect(under).toBeGreaterThan(bottom ?? 0);
  expect([above, seen.alone[3], seen.blank[3], seen.record, seen.sharp]).toEqual([0, 0, 0, null, true]);
});
