/** What rests on notes is there after a kill: the file and they together are the diary as it was left. */
import { array, assert, property } from 'fast-check';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { QZ } from '../../foundation/qz';
import { createTestNotes } from '../../foundation/storage/tab/notes-fixture';
import { anyDiaryChange, anyDiary, openDiaryOnToday } from '../any-change-fixture';
import { engine } from '../engine';
import { requireOpenDiary } from '../opening/open-diary';
import type { Diary } from '../types';
import { diaryForStorage } from './for-storage';

const files = new Map<string, string>();
let notes = createTestNotes(files, diaryForStorage);

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  delete QZ.app;
});

const written = (): string => JSON.stringify(requireOpenDiary());

function started(file: string): Diary {
  const doc = JSON.parse(file) as Diary;
  notes = createTestNotes(files, diaryForStorage);
  notes.applyNotesOnLoad(doc);
  return doc;
}

/** The compiler forbids to change a closed day in place, but doesn't see every way to do so. */
function frozen(value: unknown): void {
  if (typeof value !== 'object' || value === null) return;
  Object.values(Object.freeze(value)).forEach(frozen);
}

/** The market's values have a record of their own, and opening a diary sorts its days. */
function entered(doc: Diary): unknown {
  const plain = JSON.parse(JSON.stringify(doc)) as Diary;
  const days = plain.days.toSorted((a, b) => (a.d < b.d ? -1 : 1));
  return { ...plain, days, live: null, updatedAt: 0 };
}

it('holds every change, also one that was made in the first moment after a start', () => {
  assert(
    property(anyDiary, array(anyDiaryChange, { minLength: 1, maxLength: 6 }), (doc, changes) => {
      files.clear();
      openDiaryOnToday(doc);
      let file = written();
      engine.set(started(file));
      for (const change of changes) {
        requireOpenDiary().days.forEach(frozen);
        change(requireOpenDiary());
        if (notes.recordChanges(requireOpenDiary())) continue;
        // No note can say it.
        file = written();
        files.clear();
      }
      expect(entered(started(file))).toEqual(entered(requireOpenDiary()));
    }),
    { numRuns: 300 },
  );
});
