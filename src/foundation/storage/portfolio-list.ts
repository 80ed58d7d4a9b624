/**
 * The list of all portfolios. A host can't tell which files it has: without this one, all portfolios but the open one
 * would be lost. So it keeps the list twice.
 */
import { native } from '../native';
import { isWhole } from './copy';
import { deleteText, readText, writeText } from './device';
import { PORTFOLIOS } from './keys';

const COPY = `${PORTFOLIOS}-copy`;

export function readList(): string | null {
  const text = readText(PORTFOLIOS);
  return native.available && !isWhole(text) ? (readText(COPY) ?? text) : text;
}

export function writeList(text: string): boolean {
  const written = writeText(PORTFOLIOS, text);
  if (written && native.available) writeText(COPY, text);
  return written;
}

export function deleteList(): void {
  deleteText(PORTFOLIOS);
  if (native.available) deleteText(COPY);
}
