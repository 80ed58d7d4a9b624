/** Tests that the diary's file and the change notes together contain every change, even if the app is killed. */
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

/**
 * Freezes a value and everything in it, so that the test fails if the app changes a closed day in place. The compiler
 * doesn't detect every such change.
 */
function frozen(value: unknown): void {
  if (typeof value !== 'object' || value === null) return;
  Object.values(Object.freeze(value)).forEach(frozen);
}

/**
 * Returns the parts of a diary to compare. Live prices are left out, because they are stored separately, and the days
 * are sorted as they are when a diary opens.
 */
function entered(doc: Diary): unknown {
  const plain = JSON.parse(JSON.stringify(doc)) as Diary;
  const days = plain.days.toSorted((a, b) => (a.d < b.d ? -1 : 1));
  return { ...plain, days, live: null, updatedAt: 0 };
}

it('the diary’s file and the change notes together contain every change, also one made right after the start', () => {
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
        // This change can't be stored as a change note, so the whole file is written.
        file = written();
        files.clear();
      }
      expect(entered(started(file))).toEqual(entered(requireOpenDiary()));
    }),
    { numRuns: 300 },
  );
});
