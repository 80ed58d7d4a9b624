// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { charts } from '../../charts/charts';
import { drawSparkline } from './sparkline';

it('a sparkline is flat if its values differ only by rounding errors', () => {
  const drawn = vi.spyOn(charts, 'spark').mockReturnValue();
  const canvas = document.createElement('canvas');
  // With the default two decimals, all three values round to 500000 hundredths, so the first is
  // repeated.
  drawSparkline(canvas, [5000, 5000.000_000_01, 4999.999_999_9], { color: '#fff' });
  // Here 500000 and 500001 differ, which keeps the slope and changes the canvas's remembered key,
  // so it is drawn again.
  drawSparkline(canvas, [5000, 5000.01], { color: '#fff' });
  expect(drawn.mock.calls.map(([, values]) => values)).toEqual([
    [5000, 5000, 5000],
    [5000, 5000.01],
  ]);
});
