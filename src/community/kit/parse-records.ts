/** The rows of a server's answer. A server newer or older than this app may send what no screen here can draw. */
import { isRecord, arrayOrEmpty } from '../../foundation/type-guards';

const TEXTS = new Set(['title', 'text', 'summary', 'body']);
const LISTS = new Set(['symbols', 'images', 'sources', 'my', 'tags']);

function field(name: string, value: unknown): unknown {
  if (TEXTS.has(name)) return typeof value === 'string' ? value : undefined;
  if (LISTS.has(name)) return Array.isArray(value) ? value.filter((one) => one != null) : undefined;
  return value;
}

/** A field of the wrong kind counts as missing, and a row without an id isn't one. */
export function parseRecords<Row extends { id: string }>(items: unknown): Row[] {
  const rows = arrayOrEmpty(items).filter(isRecord);
  return rows
    .filter(({ id }) => id && typeof id === 'string')
    .map((row) => Object.fromEntries(Object.entries(row).map(([name, value]) => [name, field(name, value)])) as Row);
}
