import { expect, test, vi } from 'vitest';
import { closed, diary, op } from '../../diary/fixture';
import { engine } from '../../diary/engine';
import { openDoc } from '../../diary/opening/open';
import { kept } from '../../diary/portfolios/kept';
import type { Diary } from '../../diary/types';
import { notesIn } from '../../foundation/storage/tab/notes-fixture';
import { backfillFx } from './fx-history';

vi.mock('./past-rates', () => ({
  isFarFetched: () => () => false,
  isUnanswered: () => false,
  pastRates: async (_: string, days: readonly string[]) => new Map(days.map((day) => [day, { rate: 81.5 }])),
}));
vi.mock('../save', () => ({ save: vi.fn<() => void>() }));

test('rates that come late are on the disk, also when they are the first change after a start', async () => {
  const files = new Map<string, string>();
  const file = JSON.stringify(
    diary({
      ops: [op('2026-03-02', 'deposit', { asset: 'USDT', qty: 1 })],
      days: [closed('2026-03-02', {}, { fx: null })],
    }),
  );
  const start = () => {
    const [doc, notes] = [JSON.parse(file) as Diary, notesIn(files, kept)];
    notes.remember(doc);
    return { doc, notes };
  };
  const { doc, notes } = start();
  engine.set(doc);
  expect(await backfillFx(true)).toBeGreaterThan(0);
  notes.tell(openDoc());
  expect(start().doc.days).toMatchObject([{ fx: 81.5 }]);
});
