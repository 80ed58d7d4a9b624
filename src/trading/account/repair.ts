/**
 * Repairs a stored account record that is old or damaged. Numbers stored as text are converted, and unreadable entries
 * are removed one by one.
 */
import { createUniqueId } from '../../foundation/helpers';
import { sum } from '../../foundation/lists';
import { isRecord } from '../../foundation/type-guards';
import {
  createPaperRecord,
  isNumberInSupportedRange,
  isLeverage,
  getOpenPositions,
  isPositiveNumber,
  roundTo8Decimals,
} from './record';
import type { PaperRecord } from './types';

type StoredEntry = Record<string, unknown>;

/**
 * Converts the named fields to finite numbers, and deletes those that aren't numbers. A `price` of null stays, because
 * market orders have no price.
 */
function repairNumbers(entry: StoredEntry, names: string): void {
  for (const name of names.split(' ')) {
    const stored = entry[name];
    const value = typeof stored === 'string' && stored.trim() ? Number(stored) : stored;
    if (isNumberInSupportedRange(value)) entry[name] = value;
    else if (stored !== null || name !== 'price') delete entry[name];
  }
}

function removeInvalidTexts(entry: StoredEntry, names: string): void {
  for (const name of names.split(' ')) if (typeof entry[name] !== 'string') delete entry[name];
}

function isOneOf(value: unknown, words: string): boolean {
  return typeof value === 'string' && words.split(' ').includes(value);
}

function removeInvalidLeverage(entry: StoredEntry): void {
  repairNumbers(entry, 'lev');
  if (!isLeverage(entry['lev'])) delete entry['lev'];
}

function repairPosition(entry: StoredEntry): boolean {
  repairNumbers(entry, 'qty avg realized at');
  removeInvalidTexts(entry, 'title');
  removeInvalidLeverage(entry);
  entry['realized'] ??= 0;
  entry['avg'] ??= 0;
  return entry['qty'] === 0 || (isNumberInSupportedRange(entry['qty']) && isPositiveNumber(entry['avg']));
}

/** Repairs the fields that orders and fills have in common. Returns whether the entry is usable. */
function repairTrade(entry: StoredEntry): boolean {
  repairNumbers(entry, 'qty price at');
  removeInvalidTexts(entry, 'id key title');
  removeInvalidLeverage(entry);
  entry['id'] ??= createUniqueId();
  entry['title'] ??= entry['key'];
  entry['at'] ??= 0;
  if (!isOneOf(entry['type'], 'limit stop')) entry['type'] = 'market';
  const key = entry['key'];
  return (
    typeof key === 'string' && !(key in {}) && isOneOf(entry['side'], 'buy sell') && isPositiveNumber(entry['qty'])
  );
}

function repairOrder(entry: StoredEntry): boolean {
  repairNumbers(entry, 'tp sl movedAt filledAt fillPrice');
  removeInvalidTexts(entry, 'oco draw');
  delete entry['_drag'];
  if (!isOneOf(entry['role'], 'tp sl')) delete entry['role'];
  if (!repairTrade(entry)) return false;
  if (entry['status'] !== 'open') return isOneOf(entry['status'], 'filled cancelled');
  return entry['type'] !== 'market' && isPositiveNumber(entry['price']);
}

function repairFill(entry: StoredEntry): boolean {
  repairNumbers(entry, 'fee pnl');
  entry['fee'] ??= 0;
  entry['pnl'] ??= 0;
  return repairTrade(entry) && isPositiveNumber(entry['price']);
}

function repairMoneyMove(entry: StoredEntry): boolean {
  repairNumbers(entry, 'v at');
  entry['at'] ??= 0;
  return isOneOf(entry['kind'], 'fund in out') && isPositiveNumber(entry['v']);
}

function repairFillTotals(entry: StoredEntry): boolean {
  repairNumbers(entry, 'trades fees');
  return isPositiveNumber(entry['trades']) && isNumberInSupportedRange(entry['fees']);
}

function repairSplit(entry: StoredEntry): boolean {
  repairNumbers(entry, 'at ratio');
  return typeof entry['key'] === 'string' && isNumberInSupportedRange(entry['at']) && isPositiveNumber(entry['ratio']);
}

function repairList(list: unknown, repairEntry: (entry: StoredEntry) => boolean): unknown[] {
  return Array.isArray(list) ? list.filter((entry) => isRecord(entry) && repairEntry(entry)) : [];
}

/**
 * Sets `funded` in a record that lacks it: true if the account has positions, orders or fills. Otherwise the account
 * has never been used, and its balance is set to 0.
 */
function setFundedByUse(record: PaperRecord): void {
  record.funded = record.fills.length + record.orders.length + getOpenPositions(record).length > 0;
  if (!record.funded) record.start = record.cash = 0;
}

/**
 * Calculates `taken`, the withdrawn profits, if the record lacks this value and more money was withdrawn than
 * deposited. Without it, the account's remaining deposit would be 0.
 */
function setWithdrawnProfit(record: PaperRecord): void {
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
  repairNumbers(stored, 'cash start taken fee byHand');
  if (!('cash' in stored) || !isRecord(pos) || !Array.isArray(orders)) return createPaperRecord(0);
  for (const [key, entry] of Object.entries(pos))
    if (key in {} || !isRecord(entry) || !repairPosition(entry)) delete pos[key];
  stored['orders'] = repairList(orders, repairOrder);
  stored['fills'] = repairList(stored['fills'], repairFill);
  if ('moves' in stored) stored['moves'] = repairList(stored['moves'], repairMoneyMove);
  if ('splits' in stored) stored['splits'] = repairList(stored['splits'], repairSplit);
  if (!isRecord(earlier) || !repairFillTotals(earlier)) delete stored['earlier'];
  removeInvalidLeverage(stored);
  stored['start'] ??= stored['cash'];

  const record = stored as unknown as PaperRecord;
  if (record.fee !== undefined && (record.fee < 0 || record.fee > 1)) delete record.fee;
  if (typeof record.funded !== 'boolean') setFundedByUse(record);
  setWithdrawnProfit(record);
  return record;
}
