/** The records kept beside the diary, each under a name of its own. */
import { QZ } from '../qz';
import { keepCopy } from './copy';
import { deleteText, DIARY, readText, writeText } from './device';
import { leads } from './lead';
import { idOf, parsed, type Doc } from './notes';
import { deleteSealed, isSealed, readSealed, writeSealed } from './sealed';

/** The other portfolios and their list are the person's data as much as the open one. */
function isDiaryData(name: string): boolean {
  return name === 'portfolios' || name.startsWith('pf-');
}

/** The portfolio that another tab has open has no file of its own. */
function openElsewhere(name: string): Doc | null {
  if (leads() || !name.startsWith('pf-')) return null;
  const main = parsed<Doc>(readText(DIARY));
  return main && name === `pf-${idOf(main)}` ? main : null;
}

export function loadAux<Value = unknown>(name: string): Value | null {
  return parsed<Value>(isSealed(name) ? readSealed(name) : readText(name)) ?? (openElsewhere(name) as Value | null);
}

function told(): void {
  keepCopy();
  QZ.cloud?.changed();
}

/** Only the tab that leads changes the portfolios' files. */
export function saveAux(name: string, value: unknown): boolean {
  if (isDiaryData(name) && !leads()) return false;
  const text = JSON.stringify(value) ?? 'null';
  const written = isSealed(name) ? writeSealed(name, text) : writeText(name, text);
  if (written && isDiaryData(name)) told();
  return written;
}

export function clearAux(name: string): void {
  if (isDiaryData(name) && !leads()) return;
  if (isSealed(name)) deleteSealed(name);
  else deleteText(name);
  if (isDiaryData(name)) told();
}
