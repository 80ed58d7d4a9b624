/** The tabs of one browser: following the others, and taking over from them. */
import { QZ } from '../qz';
import { reload } from '../reload';
import { deleteText, parsed, readText, writeText } from './device';
import { flush, save, saveNow, takeMarket, tryFlush } from './diary';
import { DIARY, isDiaryFile, isNote, nameOf } from './keys';
import { hasLocks, joinTabs, leads } from './lead';
import { isMain, knowMain } from './main-file';
import { hear, hearAll, hearFile, hearLate } from './notes';
import { diary, type Doc, idOf } from './ports';
import { caughtUp, isSettled, settled } from './shelf';

/** The main file as this tab found it when it took the lead. */
let found: string | null = null;

/** The open diary was changed from outside: its figures are made anew and the screen shows them. */
function followed(doc: Doc): void {
  diary().followed(doc);
  QZ.emit('diary:followed');
}

/** Another tab deleted the portfolio that is shown here. */
function isDeleted(doc: Doc): boolean {
  const registry = parsed<{ list?: { id: string }[] }>(readText('portfolios'));
  return !registry?.list?.some(({ id }) => id === idOf(doc));
}

/** The main file holds the portfolio that is shown here. `main`: what this tab doesn't know of it yet. */
function follow(doc: Doc, main: Doc | null): void {
  const heard = hearAll(doc);
  // What a killed tab wrote last may stand in the file only. Rates in the settings change all the time, unnoted.
  if (hearFile(main, doc, ['settings']) || heard) followed(doc);
  // A day is closed with the last prices that this device saw, in whichever tab.
  if (main) diary().takeMarket(doc, diary().market(main), main.updatedAt);
  takeMarket(doc);
}

/**
 * It holds another one, which goes into a file of its own. The one shown here takes its place, as if the person had
 * switched.
 */
function takePlace(doc: Doc, main: Doc, text: string): boolean {
  if (isDeleted(doc)) {
    reload.now();
    return false;
  }
  writeText(`pf-${idOf(main)}`, text);
  const heard = hearAll(doc);
  const own = `pf-${idOf(doc)}`;
  if (hearFile(parsed<Doc>(readText(own)), doc, ['settings']) || heard) followed(doc);
  if (!saveNow()) return false;
  deleteText(own);
  diary().opened();
  return true;
}

/** This tab leads from now on, or follows another one that did at the same moment. False when it can't. */
export function taken(): boolean {
  const doc = diary().get();
  if (!doc) return true;
  const text = readText(DIARY);
  found = text;
  // A long file is read only when another tab has written it.
  const main = isMain(idOf(doc)) ? null : parsed<Doc>(text);
  if (main && text !== null && idOf(main) !== idOf(doc)) return takePlace(doc, main, text);
  follow(doc, main);
  if (main && text !== null) knowMain(idOf(doc), text);
  return flush();
}

/** The lead passes on only with everything on the disk, also what was changed while that took its time. */
async function leaving(): Promise<boolean> {
  do if (!tryFlush() || !(await settled())) return false;
  while (!isSettled());
  return true;
}

/** Another tab has changed one of the diary's files. */
export function onFile(name: string, text: string | null): void {
  const doc = diary().get();
  if (!doc) return;
  if (isNote(name)) {
    if (text !== null && hear(name, text, doc)) followed(doc);
    if (text !== null && leads()) save(0);
  } else if (name === DIARY) {
    // All data were deleted in another tab.
    if (text === null) reload.now();
    else if (leads()) {
      // Without locks the other one goes on leading for a while, and the notes say what its file lacks.
      const news = hasLocks() ? hearLate(found, text, doc) : hearFile(parsed<Doc>(text), doc, ['settings']);
      if (news) followed(doc);
      found = text;
      save(0);
    }
  } else {
    if (!leads() && name === `pf-${idOf(doc)}` && hearFile(parsed<Doc>(text), doc)) followed(doc);
    if (name === 'portfolios' && text !== null && isDeleted(doc)) reload.now();
    QZ.emit('aux:changed', name);
  }
}

function onStorage({ key }: StorageEvent): void {
  const name = nameOf(key ?? '');
  if (name !== null && !isDiaryFile(name) && diary().get()) QZ.emit('aux:changed', name);
}

export async function openTabs(): Promise<void> {
  if (typeof BroadcastChannel === 'undefined' || typeof document === 'undefined') return;
  addEventListener('storage', onStorage);
  // A page that comes back out of the browser's memory heard nothing meanwhile.
  addEventListener('pageshow', ({ persisted }) => {
    if (persisted) reload.now();
  });
  await joinTabs({ caughtUp, taken, leaving });
}
