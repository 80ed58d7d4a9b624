/**
 * Stores the data of `DatasetCache` in the database. Most of it is history that doesn't change, so it is stored in
 * parts, and only changed parts are written.
 */
import type { Database } from '../database';

const ROWS_PER_PART = 200;

export interface CachedDataset<Data> {
  data?: Data;
  changedAt?: number;
  okAt?: number;
  /** When the last attempt to load the data failed; missing after a successful attempt. */
  failAt?: number;
  error?: string;
}

interface DatasetPart {
  /** The name of the dataset's field from which this part comes. */
  name: string;
  /** The position of the part within its field. Long lists are split into several parts. */
  place: number;
  json: string;
}

const getPartKey = ({ name, place }: DatasetPart): string => `${name} ${place}`;

function splitList(list: readonly unknown[]): unknown[] {
  const count = Math.max(1, Math.ceil(list.length / ROWS_PER_PART));
  return Array.from({ length: count }, (_, place) => list.slice(place * ROWS_PER_PART, (place + 1) * ROWS_PER_PART));
}

function splitIntoParts(data: object): DatasetPart[] {
  const fields = Object.entries(data).filter(([, value]) => value !== undefined);
  return fields.flatMap(([name, value]) =>
    (Array.isArray(value) ? splitList(value) : [value]).map((part, place) => ({
      name,
      place,
      json: JSON.stringify(part),
    })),
  );
}

function joinParts(parts: readonly DatasetPart[]): object {
  const fields = new Map<string, unknown>();
  for (const { name, json } of parts) {
    const [known, part] = [fields.get(name), JSON.parse(json) as unknown];
    fields.set(name, Array.isArray(known) ? known.concat(part) : part);
  }
  return Object.fromEntries(fields);
}

/** Returns the stored parts in the order in which they were first written, so that long lists keep their order. */
function readParts(db: Database, id: string): DatasetPart[] {
  return db
    .prepare<[string], DatasetPart>('SELECT name, place, json FROM document_parts WHERE document = ? ORDER BY rowid')
    .all(id);
}

export function loadCachedDatasetAndFetchStatus<Data>(db: Database, id: string): CachedDataset<Data> {
  const row = db.prepare<[string], Record<string, unknown>>(
    'SELECT changed_at AS changedAt, ok_at AS okAt, fail_at AS failAt, error FROM documents WHERE id = ?',
  );
  const state = Object.fromEntries(Object.entries(row.get(id) ?? {}).filter(([, value]) => value !== null));
  const parts = readParts(db, id);
  return parts.length > 0 ? { ...state, data: joinParts(parts) as Data } : state;
}

export function saveCachedDatasetAndFetchStatus(db: Database, id: string, dataset: CachedDataset<unknown>): void {
  const { data, changedAt = null, okAt = null, failAt = null, error = null } = dataset;
  const write = db.prepare(
    `INSERT INTO document_parts (document, name, place, json) VALUES (?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET json = excluded.json`,
  );
  const drop = db.prepare('DELETE FROM document_parts WHERE document = ? AND name = ? AND place = ?');
  db.transaction(() => {
    const state = db.prepare('REPLACE INTO documents (id, changed_at, ok_at, fail_at, error) VALUES (?, ?, ?, ?, ?)');
    state.run(id, changedAt, okAt, failAt, error);
    if (!data) return;
    const old = new Map(readParts(db, id).map((part) => [getPartKey(part), part]));
    for (const part of splitIntoParts(data)) {
      if (old.get(getPartKey(part))?.json !== part.json) write.run(id, part.name, part.place, part.json);
      old.delete(getPartKey(part));
    }
    for (const { name, place } of old.values()) drop.run(id, name, place);
  })();
}
