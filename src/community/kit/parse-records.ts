/** Checks the records in a server's response, because a newer or older server may send fields of other types. */
import { isRecord, arrayOrEmpty } from '../../foundation/type-guards';

const TEXTS = new Set(['title', 'text', 'summary', 'body']);
const LISTS = new Set(['symbols', 'images', 'sources', 'my', 'tags']);

function field(name: string, value: unknown): unknown {
  if (TEXTS.has(name)) return typeof value === 'string' ? value : undefined;
  if (LISTS.has(name)) return Array.isArray(value) ? value.filter((one) => one != null) : undefined;
  return value;
}

/**
 * Removes records that have no id, and text and list fields whose value has a wrong type. Other fields aren't checked.
 */
export function parseRecords<Row extends { id: string }>(items: unknown): Row[] {
  const rows = arrayOrEmpty(items).filter(isRecord);
  return rows
    .filter(({ id }) => id && typeof id === 'string')
    .map((row) => Object.fromEntries(Object.entries(row).map(([name, value]) => [name, field(name, value)])) as Row);
}
