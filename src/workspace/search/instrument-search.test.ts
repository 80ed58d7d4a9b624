// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { MINUTE } from '../../foundation/time/durations';
import { ex } from '../../market/ex';
import { tv } from '../../market/shares/tv';
import { openChartInstrumentSearch } from './instrument-search';

test('the search finds coins as soon as the exchanges can be reached, without being opened again', async () => {
  vi.useFakeTimers();
  engine.set(engine.newDb());
  vi.spyOn(tv, 'search').mockResolvedValue([]);
  const listPairs = vi.spyOn(ex, 'symbols').mockRejectedValue(new Error('no line'));
  const { body } = openChartInstrumentSearch(() => {}, { text: 'rune' });
  await vi.advanceTimersByTimeAsync(0);
  expect(body.textContent).toContain('Биржи сейчас не дали список токенов');
  listPairs.mockResolvedValue([{ sym: 'RUNEUSDT', base: 'RUNE', p: 1, stock: false }]);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(body.textContent).toContain('RUNE');
});
