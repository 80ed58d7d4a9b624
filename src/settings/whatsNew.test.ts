// @vitest-environment happy-dom
import { readFileSync } from 'node:fs';
import { beforeEach, expect, test } from 'vitest';
import { startApp, useFreshDevice } from '../../tests/fakes/settings-app';
import { state } from '../app/state';
import { findUnseenReleaseNote, collectReleaseNoteLines } from './release-notes/select-notes';
import { getLatestReleaseNote, type ReleaseNoteLine, type ReleaseNote } from './release-notes/notes';

// Checks which release notes and lines are chosen for a user, and that the app opens them once at
// most. The selection tests use a small table of their own, while the others read the real notes,
// `package.json` and the app's version, so a release must change these together.
beforeEach(useFreshDevice);

function noteOf(v: string, ...en: ReleaseNoteLine[]): ReleaseNote {
  return { v, d: '2026-01-01', short: { en }, full: {} };
}

const NEWEST = noteOf('2.10.0', ['zap', 'all'], ['zap', 'phone', 'android'], ['zap', 'desk', 'windows']);
/**
 * Twelve lines are enough to exceed the limit that the last row of the selection test expects.
 */
const MANY = Array.from({ length: 12 }, (): ReleaseNoteLine => ['zap', 'older']);
const TABLE = [NEWEST, noteOf('2.9.1', ['zap', 'skipped']), noteOf('2.3.0', ...MANY)];

test('the app, its package and its newest release note have the same version', () => {
  expect([JSON.parse(readFileSync('package.json', 'utf8')).version, getLatestReleaseNote().v]).toEqual([
    state.version,
    state.version,
  ]);
});

// An empty `since` gives only the newest note. `2.3.0` leaves out that version's own lines, and
// `2.0` includes them but stops at twelve lines: 2 + 1 + 9.
test.each([
  ['', false, false, ['all', 'phone']],
  ['', true, true, ['all', 'desk']],
  ['2.3.0', false, true, ['all', 'phone', 'desk', 'skipped']],
  ['2.0', false, false, ['all', 'phone', 'skipped', ...Array<string>(9).fill('older')]],
])('release notes since "%s" (Windows: %s, wide: %s)', (since, windows, wide, lines) => {
  expect(collectReleaseNoteLines(TABLE, NEWEST, since, { lang: 'en', windows, wide }).map(([, text]) => text)).toEqual(
    lines,
  );
});

test.each(['ru', 'en', 'zh'] as const)('the newest release note shows all of its lines (%s)', (lang) => {
  const shown = collectReleaseNoteLines([getLatestReleaseNote()], getLatestReleaseNote(), '', {
    lang,
    windows: false,
    wide: true,
  });
  expect(shown).toEqual(getLatestReleaseNote().short?.[lang]);
});

test('a version without a release note shows the last one before it, unless that was already seen', () => {
  // `2.9.2` isn't in the table, so `2.9.1` is the candidate; the later `2.10.0` must not be taken.
  expect([findUnseenReleaseNote(TABLE, '2.9.2', '2.3.0')?.v, findUnseenReleaseNote(TABLE, '2.9.2', '2.9.1')]).toEqual([
    '2.9.1',
    null,
  ]);
});

test.each([
  ['after an update', '4.9', false, true, state.version],
  ['for a new user', '', true, false, state.version],
  ['after a step back', '99.0', false, false, '99.0'],
])('release notes open once or not at all: %s', async (_, seen, newUser, opens, seenAfter) => {
  // The record has to be stored before the start, because `maybe` compares it with the running
  // version.
  localStorage.setItem('qz-aux-qz-whatsnew', JSON.stringify({ seen }));
  expect((await startApp()).whatsNew.maybe(newUser)).toBe(opens);
  expect((await startApp()).whatsNew.maybe()).toBe(false);
  expect(localStorage.getItem('qz-aux-qz-whatsnew')).toContain(seenAfter);
});
