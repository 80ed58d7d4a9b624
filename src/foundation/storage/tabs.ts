/** The tabs of one browser: following the others, and taking over from them. */
import { native } from '../native';
import { QZ } from '../qz';
import { caughtUp } from './copy';
import { AUX_KEY, deleteText, DIARY, DIARY_KEY, readText, writeText } from './device';
import { flush, save, saveNow } from './diary';
import { joinTabs, leads } from './lead';
import { hear, hearAll, hearFile, hearLate, idOf, isLong, isNote, notesLeft, parsed, type Doc } from './notes';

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
  if (away && !writeText(`pf-${idOf(main)}`, text ?? '')) return false;
  const heard = hearAll(doc);
  // What found no room for a note stands in the file only. Rates in the settings change all the time, unnoted.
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

function onStorage({ key, newValue, oldValue }: StorageEvent): void {
  const doc = QZ.engine?.get();
  if (!key || !doc) return;
  if (isNote(key)) {
    const news = newValue !== null ? hear(key, newValue, doc) : isLong(oldValue) && hearFile(DIARY, doc);
    if (news) followed(doc);
    if (newValue !== null && leads()) save(0);
  } else if (key === DIARY_KEY) {
    // All data were deleted in another tab.
    if (newValue === null) location.reload();
    else if (leads()) {
      if (hearLate(found, newValue, doc)) followed(doc);
      found = newValue;
      save(0);
    }
  } else if (key.startsWith(AUX_KEY)) {
    const name = key.slice(AUX_KEY.length);
    if (!leads() && name === `pf-${idOf(doc)}` && hearFile(name, doc)) followed(doc);
    if (name === 'portfolios' && newValue !== null && isDeleted(doc)) location.reload();
    QZ.emit('aux:changed', name);
  }
}

export async function openTabs(): Promise<void> {
  if (native.available || typeof BroadcastChannel === 'undefined' || typeof document === 'undefined') return;
  addEventListener('storage', onStorage);
  // A page that comes back out of the browser's memory heard nothing meanwhile.
  addEventListener('pageshow', ({ persisted }) => {
    if (persisted) location.reload();
  });
  await joinTabs({ caughtUp, taken, leaving: flush });
}
