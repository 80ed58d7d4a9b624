/** Sorts and groups the records of the journal. This file uses neither markup nor the open diary. */
import { isStakeRecord, type JournalRecord, type JournalRecordType } from '../../app/kit/operations/journal';
import { changeUnits } from '../../diary/ledger/allocation';
import { isIncomingOperationType, isOutgoingOperationType } from '../../diary/ledger/operations';
import type { Operation } from '../../diary/types';

export type JournalGrouping = 'day' | 'type' | 'asset';

/** The names of the groups when the journal is grouped by type, in the order of the groups. */
const TYPE_PHRASES: Record<JournalRecordType, string> = {
  buy: 'Покупки',
  sell: 'Продажи',
  deposit: 'Пополнения',
  withdraw: 'Выводы',
  transfer: 'Конвертации',
  income: 'Доходы',
  loss: 'Убытки',
  'stake-end': 'Завершённый стейкинг',
  'stake-change': 'Изменения стейкинга',
  realloc: 'Перераспределения',
  valuation: 'Оценки',
  compose: 'Состав категорий',
  adjust: 'Корректировки',
  note: 'Заметки',
};

const TYPE_ORDER = Object.keys(TYPE_PHRASES);

/** Returns the heading for records of a type as a Russian phrase, which the caller must translate. */
export function getRecordTypePhrase(type: string): string {
  return TYPE_PHRASES[type as JournalRecordType];
}

/**
 * Returns the key of the group to which a record belongs: its day, its type or its asset, depending on `grouping`. When
 * the journal is grouped by asset, a record that has no asset is grouped by its category. The key is "-" if it has no
 * category either.
 */
export function getRecordGroupKey(record: JournalRecord, grouping: JournalGrouping): string {
  if (grouping === 'day') return record.d;
  if (grouping === 'type') return Object.hasOwn(TYPE_PHRASES, record.type) ? record.type : 'note';
  if (record.asset) return `a:${record.asset}`;
  const category = 'cat' in record || 'fromCat' in record ? record.cat || record.fromCat : undefined;
  return category ? `c:${category}` : '-';
}

/** Groups the records. The groups are in the order in which their first records occur. */
export function groupJournalRecords(
  records: readonly JournalRecord[],
  grouping: JournalGrouping,
): Map<string, JournalRecord[]> {
  const groups = new Map<string, JournalRecord[]>();
  for (const record of records) {
    const key = getRecordGroupKey(record, grouping);
    const members = groups.get(key);
    if (members) members.push(record);
    else groups.set(key, [record]);
  }
  return groups;
}

/**
 * Reorders a journal that is sorted from newest to oldest, so that the records of each group follow one another. Types
 * have a fixed order, and assets are sorted by their newest record.
 */
export function sortRecordsByGroup(records: readonly JournalRecord[], grouping: JournalGrouping): JournalRecord[] {
  if (grouping === 'day') return [...records];
  const groups = [...groupJournalRecords(records, grouping)];
  if (grouping === 'type') groups.sort(([a], [b]) => TYPE_ORDER.indexOf(a) - TYPE_ORDER.indexOf(b));
  return groups.flatMap(([, members]) => members);
}

function toUnits(value: unknown): number {
  return Number(value) || 0;
}

/**
 * Returns the units of an asset that came in minus those that went out. Fees aren't subtracted. `getCorrectedUnits`
 * returns the units that a correction has added or removed.
 */
export function calculateNetUnitChange(
  records: readonly JournalRecord[],
  assetId: string,
  getCorrectedUnits: (correction: Operation) => number,
): number {
  const getChange = (record: JournalRecord): number => {
    if (isStakeRecord(record)) return 0;
    const { type, asset, qty, toAsset, toQty } = record;
    if (asset !== assetId) return type === 'transfer' && toAsset === assetId ? toUnits(toQty) : 0;
    if (type === 'adjust') return getCorrectedUnits(record);
    return isIncomingOperationType(type) ? toUnits(qty) : isOutgoingOperationType(type) ? -toUnits(qty) : 0;
  };
  return records.reduce((units, record) => changeUnits(units, getChange(record)), 0);
}
