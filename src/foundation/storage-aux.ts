/** The records kept beside the diary, each under a name of its own. */
import { QZ } from './qz';
import { deleteText, readText, writeText } from './storage-device';
import { deleteSealed, isSealed, readSealed, writeSealed } from './storage-sealed';

/** The other portfolios and their list are the person's data as much as the open one. */
function isDiaryData(name: string): boolean {
  return name === 'portfolios' || name.startsWith('pf-');
}

export function loadAux<Value = unknown>(name: string): Value | null {
  const text = isSealed(name) ? readSealed(name) : readText(name);
  if (text === null) return null;
  try {
    return JSON.parse(text) as Value;
  } catch {
    return null;
  }
}

export function saveAux(name: string, value: unknown): boolean {
  const text = JSON.stringify(value) ?? 'null';
  const written = isSealed(name) ? writeSealed(name, text) : writeText(name, text);
  if (written && isDiaryData(name)) QZ.cloud?.changed();
  return written;
}

export function clearAux(name: string): void {
  if (isSealed(name)) deleteSealed(name);
  else deleteText(name);
  if (isDiaryData(name)) QZ.cloud?.changed();
}
