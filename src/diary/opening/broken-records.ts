/** One odd value somewhere in a record mustn't hide ten years: the diary opens without that record. */
import { computeDiary } from '../days/compute-diary';
import { newDb } from '../document/document';
import { getMarketSnapshot } from '../rates/market-snapshot';
import type { Diary } from '../types';
import { deepCopy } from '../../foundation/helpers';
import { migrate } from './migrate';

/**
 * In this order an odd record is found by itself, and not by the sound ones that need it: a day's prices are read for
 * what is held, so the operations stand before the days. What is no list goes whole.
 */
const PARTS = [
  'categories',
  'assets',
  'subPlans',
  'catAlias',
  'formerCats',
  'ops',
  'baseline',
  'days',
  'stakes',
  'inflowEdits',
  'alerts',
  'alertLog',
  'live',
] as const;

function opens(doc: Diary): boolean {
  try {
    const copy = deepCopy(doc);
    migrate(copy);
    computeDiary(copy, getMarketSnapshot());
    return true;
  } catch {
    return false;
  }
}

/** The records with which the diary opens, in their order. Halves are tried, so a few odd ones among thousands are soon found. */
function sound(records: readonly unknown[], tried: (records: readonly unknown[]) => boolean): readonly unknown[] {
  if (records.length === 0 || tried(records)) return records;
  if (records.length === 1) return [];
  const middle = records.length >> 1;
  return [...sound(records.slice(0, middle), tried), ...sound(records.slice(middle), tried)];
}

/** Null when it doesn't open in any way. The given document isn't changed. */
export function withoutBrokenRecords(doc: Diary): Diary | null {
  const rest: Diary = { ...doc };
  for (const key of PARTS) Reflect.set(rest, key, Reflect.get(newDb(), key));
  if (!opens(rest)) rest.settings = { ...newDb().settings, portfolioName: doc.settings.portfolioName };
  if (!opens(rest)) return null;
  for (const key of PARTS) {
    const part: unknown = Reflect.get(doc, key);
    const tried = (value: unknown): boolean => opens({ ...rest, [key]: value });
    if (Array.isArray(part)) Reflect.set(rest, key, [...sound(part, tried)]);
    else if (part !== undefined && tried(part)) Reflect.set(rest, key, part);
  }
  return rest;
}
