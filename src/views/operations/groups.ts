/** The order of the journal, and how it falls into groups. No markup and no open diary. */
import type { JournalRecord } from '../../app/kit/operations/journal';

export type Grouping = 'day' | 'type' | 'asset';

/** In the order of their groups. */
export const TYPES = [
  ['buy', 'Покупки'],
  ['sell', 'Продажи'],
  ['deposit', 'Пополнения'],
  ['withdraw', 'Выводы'],
  ['transfer', 'Конвертации'],
  ['income', 'Доходы'],
  ['loss', 'Убытки'],
  ['stake-end', 'Завершённый стейкинг'],
  ['stake-change', 'Изменения стейкинга'],
  ['realloc', 'Перераспределения'],
  ['valuation', 'Оценки'],
  ['compose', 'Состав категорий'],
  ['adjust', 'Корректировки'],
  ['note', 'Заметки'],
] as const;

const RANK: ReadonlyMap<string, number> = new Map(TYPES.map(([type], i) => [type, i]));

/** Newest first; what happened at one moment keeps its order. */
export function sorted(records: readonly JournalRecord[]): JournalRecord[] {
  return records.toSorted((a, b) => (a.d === b.d ? (b.t || 0) - (a.t || 0) : a.d < b.d ? 1 : -1));
}

export function groupKey(record: JournalRecord, by: Grouping): string {
  if (by === 'day') return record.d;
  if (by === 'type') return RANK.has(record.type) ? record.type : 'note';
  if (record.asset) return `a:${record.asset}`;
  const cat = 'cat' in record || 'fromCat' in record ? record.cat || record.fromCat : undefined;
  return cat ? `c:${cat}` : '-';
}

/** The members of every group, in the order in which the groups first occur. */
export function grouped(records: readonly JournalRecord[], by: Grouping): Map<string, JournalRecord[]> {
  const groups = new Map<string, JournalRecord[]>();
  for (const record of records) {
    const key = groupKey(record, by);
    const members = groups.get(key);
    if (members) members.push(record);
    else groups.set(key, [record]);
  }
  return groups;
}

/** A sorted journal with its groups one after the other: types in their own order, assets with the latest news first. */
export function arrange(records: readonly JournalRecord[], by: Grouping): JournalRecord[] {
  if (by === 'day') return [...records];
  const groups = [...grouped(records, by)];
  if (by === 'type') groups.sort(([a], [b]) => (RANK.get(a) ?? 0) - (RANK.get(b) ?? 0));
  return groups.flatMap(([, members]) => members);
}

const SIGNS: ReadonlyMap<string, 1 | -1> = new Map([
  ['buy', 1],
  ['deposit', 1],
  ['income', 1],
  ['sell', -1],
  ['withdraw', -1],
  ['loss', -1],
]);

function units(value: unknown): number {
  return Number(value) || 0;
}

/** Units of an asset that came in less those that went out, fees left aside. */
export function unitFlow(records: readonly JournalRecord[], id: string): number {
  let flow = 0;
  for (const record of records) {
    if (record.type === 'transfer') {
      if (record.asset === id) flow -= units(record.qty);
      else if (record.toAsset === id) flow += units(record.toQty);
    } else if (record.asset === id) flow += (SIGNS.get(record.type) ?? 0) * ('qty' in record ? units(record.qty) : 0);
  }
  return flow;
}
