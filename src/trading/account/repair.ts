/**
 * Repairs a stored account record that is old or damaged. Numbers stored as text are converted, and unreadable entries
 * are removed one by one.
 */
import { uid } from '../../foundation/helpers';
import { sum } from '../../foundation/lists';
import { isRecord } from '../../foundation/type-guards';
import { createPaperRecord, isFiniteAmount, isLeverage, positions, isPositiveNumber, roundTo8Decimals } from './record';
import type { PaperRecord } from './types';

type Loose = Record<string, unknown>;

/** Converts the named fields to finite numbers, and deletes those that aren't numbers. */
function numbers(entry: Loose, names: string): void {
  for (const name of names.split(' ')) {
    const stored = entry[name];
    const value = typeof stored === 'string' && stored.trim() ? Number(stored) : stored;
    if (isFiniteAmount(value)) entry[name] = value;
    else if (stored !== null || name !== 'price') delete entry[name];
  }
}

function texts(entry: Loose, names: string): void {
  for (const name of names.split(' ')) if (typeof entry[name] !== 'string') delete entry[name];
}

function oneOf(value: unknown, words: string): boolean {
  return typeof value === 'string' && words.split(' ').includes(value);
}

function leverage(entry: Loose): void {
  numbers(entry, 'lev');
  if (!isLeverage(entry['lev'])) delete entry['lev'];
}

function position(entry: Loose): boolean {
  numbers(entry, 'qty avg realized at');
  texts(entry, 'title');
  leverage(entry);
  entry['realized'] ??= 0;
  entry['avg'] ??= 0;
  return entry['qty'] === 0 || (isFiniteAmount(entry['qty']) && isPositiveNumber(entry['avg']));
}

/** Repairs the fields that orders and fills have in common. Returns whether the entry is usable. */
function trade(entry: Loose): boolean {
  numbers(entry, 'qty price at');
  texts(entry, 'id key title');
  leverage(entry);
  entry['id'] ??= uid();
  entry['title'] ??= entry['key'];
  entry['at'] ??= 0;
  if (!oneOf(entry['type'], 'limit stop')) entry['type'] = 'market';
  const key = entry['key'];
  return typeof key === 'string' && !(key in {}) && oneOf(entry['side'], 'buy sell') && isPositiveNumber(entry['qty']);
}

function order(entry: Loose): boolean {
  numbers(entry, 'tp sl movedAt filledAt fillPrice');
  texts(entry, 'oco draw');
  delete entry['_drag'];
  if (!oneOf(entry['role'], 'tp sl')) delete entry['role'];
  if (!trade(entry)) return false;
  if (entry['status'] !== 'open') return oneOf(entry['status'], 'filled cancelled');
  return entry['type'] !== 'market' && isPositiveNumber(entry['price']);
}

function fill(entry: Loose): boolean {
  numbers(entry, 'fee pnl');
  entry['fee'] ??= 0;
  entry['pnl'] ??= 0;
  return trade(entry) && isPositiveNumber(entry['price']);
}

function move(entry: Loose): boolean {
  numbers(entry, 'v at');
  entry['at'] ??= 0;
  return oneOf(entry['kind'], 'fund in out') && isPositiveNumber(entry['v']);
}

function totals(entry: Loose): boolean {
  numbers(entry, 'trades fees');
  return isPositiveNumber(entry['trades']) && isFiniteAmount(entry['fees']);
}

function split(entry: Loose): boolean {
  numbers(entry, 'at ratio');
  return typeof entry['key'] === 'string' && isFiniteAmount(entry['at']) && isPositiveNumber(entry['ratio']);
}

function sound(list: unknown, repairEntry: (entry: Loose) => boolean): unknown[] {
  return Array.isArray(list) ? list.filter((entry) => isRecord(entry) && repairEntry(entry)) : [];
}

/** A record without `funded` counts as funded if the account was used. */
function judgeByUse(record: PaperRecord): void {
  record.funded = record.fills.length + record.orders.length + positions(record).length > 0;
  if (!record.funded) record.start = record.cash = 0;
}

/** Corrects a negative deposit. An earlier version subtracted withdrawn profits from the deposit. */
function withWonMoney(record: PaperRecord): void {
  if (record.start >= 0 || record.taken !== undefined) return;
  const moves = record.moves ?? [];
  const totalDeposits = sum(moves, ({ kind, v }) => (kind === 'out' ? 0 : v));
  record.taken = roundTo8Decimals(
    (moves.some(({ kind }) => kind === 'fund') ? totalDeposits : Math.max(0, record.cash)) - record.start,
  );
}

/**
 * Repairs a record in place and returns it. If the value isn't an account record, a new account without a deposit is
 * returned.
 */
export function repairPaperRecord(stored: unknown): PaperRecord {
  if (!isRecord(stored)) return createPaperRecord(0);
  const { pos, orders, earlier } = stored;
  if (stored['cash'] === null) stored['cash'] = 0;
  numbers(stored, 'cash start taken fee byHand');
  if (!('cash' in stored) || !isRecord(pos) || !Array.isArray(orders)) return createPaperRecord(0);
  for (const [key, entry] of Object.entries(pos))
    if (key in {} || !isRecord(entry) || !position(entry)) delete pos[key];
  stored['orders'] = sound(orders, order);
  stored['fills'] = sound(stored['fills'], fill);
  if ('moves' in stored) stored['moves'] = sound(stored['moves'], move);
  if ('splits' in stored) stored['splits'] = sound(stored['splits'], split);
  if (!isRecord(earlier) || !totals(earlier)) delete stored['earlier'];
  leverage(stored);
  stored['start'] ??= stored['cash'];

  const record = stored as unknown as PaperRecord;
  if (record.fee !== undefined && (record.fee < 0 || record.fee > 1)) delete record.fee;
  if (typeof record.funded !== 'boolean') judgeByUse(record);
  withWonMoney(record);
  return record;
}
