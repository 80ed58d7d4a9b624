/**
 * Stores the last version of each market dataset on the device, so that a page opens at once and without a connection.
 */
import { store } from '../../foundation/store';
import { fetchFromServer } from '../requests/app-server';
import type {
  DayValue,
  FearAndGreedIndex,
  DocumentListItem,
  StoredMarketDocument,
  MarketDocumentId,
  MarketDocumentList,
  MarketDocuments,
  DocumentSummaries,
  TopCoinList,
} from './types';

type CachedRecords = { [Id in MarketDocumentId]: StoredMarketDocument<MarketDocuments[Id]> } & {
  list: MarketDocumentList;
  top100: TopCoinList;
  'fng-direct': FearAndGreedIndex;
  caplong: { at: number; cap: DayValue[]; dom: DayValue[] };
};

const records = new Map<string, unknown>();

/** Returns the stored version of a dataset; null when there is none. */
export function kept<Id extends keyof CachedRecords>(id: Id): CachedRecords[Id] | null {
  if (!records.has(id)) records.set(id, store.loadAux(`qz-mk-${id}`));
  return records.get(id) as CachedRecords[Id] | null;
}

export function cacheDocument<Id extends keyof CachedRecords>(id: Id, record: CachedRecords[Id]): CachedRecords[Id] {
  records.set(id, record);
  store.saveAux(`qz-mk-${id}`, record);
  return record;
}

/** Downloads a market dataset and stores it. A response without data never replaces stored data. */
export async function fetchOne<Id extends MarketDocumentId>(id: Id): Promise<CachedRecords[Id]> {
  const before = kept(id);
  const have = before?.data && before.changedAt ? `?have=${encodeURIComponent(before.changedAt)}` : '';
  const { same, ...answer } = await fetchFromServer<StoredMarketDocument & { same?: boolean }>(
    `/markets/${id}${have}`,
    20_000,
  );
  // Another request may have stored newer data in the meantime.
  const now = kept(id);
  const stays = (same || !answer.data) && now?.data;
  const data = stays && { data: stays, changedAt: same ? answer.changedAt : now.changedAt };
  return cacheDocument(id, { ...answer, ...data, at: Date.now() } as CachedRecords[Id]);
}

/** Downloads the summaries of all market datasets. */
export async function fetchList(): Promise<MarketDocumentList> {
  const { items } = await fetchFromServer<{ items?: DocumentListItem[] }>('/markets', 15_000);
  return cacheDocument('list', { items: items ?? [], at: Date.now() });
}

export function findDocumentSummary<Id extends MarketDocumentId>(
  items: readonly DocumentListItem[] | undefined,
  id: Id,
): DocumentSummaries[Id] | null {
  return (items?.find((item) => item.id === id)?.summary ?? null) as DocumentSummaries[Id] | null;
}
