/**
 * Parses the JSON of a backup in steps, because a backup of many portfolios would block the page for seconds. Each list
 * directly inside the outermost object is cut between two entries, and every piece is parsed as JSON of its own.
 */
import type { SliceableWork } from '../../foundation/time/time-slicing';

const QUOTE = 34;
const COMMA = 44;
const LIST = 91;
const BACKSLASH = 92;
const LIST_END = 93;
const RECORD = 123;
const RECORD_END = 125;
const PIECE_BYTES = 1 << 20;

/** The start and the end of a part of a list, in bytes and without the list's brackets. */
type Span = readonly [from: number, to: number];

/** Returns the position of the closing quote of the string that starts at `from`. */
function findStringEnd(bytes: Uint8Array, from: number): number {
  let at = from + 1;
  while (at < bytes.length && bytes[at] !== QUOTE) at += bytes[at] === BACKSLASH ? 2 : 1;
  return at;
}

/**
 * Returns the positions of the lists that are direct properties of the outermost JSON object. A long list is divided
 * into several pieces, which can be parsed one after the other.
 */
function* findTopLevelLists(bytes: Uint8Array): SliceableWork<Span[][]> {
  const lists: Span[][] = [];
  let depth = 0;
  let list: Span[] | null = null;
  let from = 0;
  for (let at = 0, lastPause = 0; at < bytes.length; at++) {
    const byte = bytes[at] ?? 0;
    if (byte === QUOTE) at = findStringEnd(bytes, at);
    else if (byte === LIST || byte === RECORD) {
      if (++depth === 2 && byte === LIST) [list, from] = [[], at + 1];
    } else if (byte === LIST_END || byte === RECORD_END) {
      if (depth-- === 2 && list) {
        lists.push([...list, [from, at]]);
        list = null;
      }
    } else if (byte === COMMA && depth === 2 && list && at - from > PIECE_BYTES) {
      list.push([from, at]);
      from = at + 1;
    }
    if (at - lastPause > PIECE_BYTES) {
      lastPause = at;
      yield;
    }
  }
  return lists;
}

/** Throws when the bytes aren't valid JSON in UTF-8. */
export function* parseJsonInSteps(bytes: Uint8Array): SliceableWork<unknown> {
  const decoder = new TextDecoder('utf-8', { fatal: true });
  const read = (from: number, to: number): string => decoder.decode(bytes.subarray(from, to));
  const lists = yield* findTopLevelLists(bytes);

  // The skeleton is the JSON text with each list's entries replaced by the list's number.
  let skeleton = '';
  let end = 0;
  for (const [number, list] of lists.entries()) {
    skeleton += read(end, list[0]?.[0] ?? end) + number;
    end = list.at(-1)?.[1] ?? end;
  }
  const whole: unknown = JSON.parse(skeleton + read(end, bytes.length));
  yield;
  if (typeof whole !== 'object' || whole === null) return whole;
  for (const [key, value] of Object.entries(whole)) {
    if (!Array.isArray(value)) continue;
    const entries: unknown[] = [];
    for (const [from, to] of lists[Number(value[0])] ?? []) {
      for (const entry of JSON.parse(`[${read(from, to)}]`) as unknown[]) entries.push(entry);
      yield;
    }
    Reflect.set(whole, key, entries);
  }
  return whole;
}
