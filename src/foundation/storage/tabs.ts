/** The tabs of one browser: following the others, and taking over from them. */
import { QZ } from '../qz';
import { deleteText, parsed, readText, writeText } from './device';
import { flush, save, saveNow, tryFlush } from './diary';
import { DIARY, isDiaryFile, isNote, nameOf } from './keys';
import { joinTabs, leads } from './lead';
import { hear, hearAll, hearFile, hearLate, idOf, notesLeft, type Doc } from './notes';
import { caughtUp, isSettled, settled } from './shelf';

/** The main file as this tab found it when it took the lead. */
let found: string | null = null;

/** The open diary was changed from outside: its figures are made anew and the screen shows them. */
function followed(doc: Doc): void {
  QZ.engine?.set(QZ.sumpf?.openable(doc) ?? doc);
  QZ.emit('diary:followed');
}

/** Another tab deleted the portfolio that is shown here. */
function isDeleted(doc: Doc): boolean {
  const registry = parsed<{ list?: { id: string }[] }>(readText('portfolios'));
  return !registry?.list?.some(({ id }) => id === idOf(doc));
}

/**
 * This tab may show another portfolio than the one in the main file. That one then goes into a file
 * of its own, and the one shown here takes its place, as if the person had switched.
 */
function taken(): boolean {
  const doc = QZ.engine?.get();
  if (!doc) return true;
  const text = readText(DIARY);
  const main = parsed<Doc>(text);
  found = text;
  const away = main !== null && idOf(main) !== idOf(doc);
  if (away && isDeleted(doc)) {
    location.reload();
    return false;
  }
  if (away) writeText(`pf-${idOf(main)}`, text ?? '');
  const heard = hearAll(doc);
  // What a killed tab wrote last stands in the file only. Rates in the settings change all the time, unnoted.
  if (hearFile(away ? `pf-${idOf(doc)}` : DIARY, doc, ['settings']) || heard) followed(doc);
  // A day is closed with the last prices that this device saw, in whichever tab.
  if (!away && main?.live && main.live.ts > (doc.live?.ts ?? 0)) doc.live = main.live;
  if (!(away || notesLeft() ? saveNow() : flush())) return false;
  if (away) {
    deleteText(`pf-${idOf(doc)}`);
    QZ.pf?.init();
  }
  return true;
}

/** The lead passes on only with everything on the disk, also what was changed while that took its time. */
async function leaving(): Promise<boolean> {
  do if (!tryFlush() || !(await settled())) return false;
  while (!isSettled());
  return true;
}

/** Another tab has changed one of the diary's files. */
export function onFile(name: string, text: string | null): void {
  const doc = QZ.engine?.get();
  if (!doc) return;
  if (isNote(name)) {
    if (text !== null && hear(name, text, doc)) followed(doc);
    if (text !== null && leads()) save(0);
  } else if (name === DIARY) {
    // All data were deleted in another tab.
    if (text === null) location.reload();
    else if (leads()) {
      if (hearLate(found, text, doc)) followed(doc);
      found = text;
      save(0);
    }
  } else {
    if (!leads() && name === `pf-${idOf(doc)}` && hearFile(name, doc)) followed(doc);
    if (name === 'portfolios' && text !== null && isDeleted(doc)) location.reload();
    QZ.emit('aux:changed', name);
  }
}

function onStorage({ key }: StorageEvent): void {
  const name = nameOf(key ?? '');
  if (name !== null && !isDiaryFile(name) && QZ.engine?.get()) QZ.emit('aux:changed', name);
}

export async function openTabs(): Promise<void> {
  if (typeof BroadcastChannel === 'undefined' || typeof document === 'undefined') return;
  addEventListener('storage', onStorage);
  // A page that comes back out of the browser's memory heard nothing meanwhile.
  addEventListener('pageshow', ({ persisted }) => {
    if (persisted) location.reload();
  });
  await joinTabs({ caughtUp, taken, leaving });
}
