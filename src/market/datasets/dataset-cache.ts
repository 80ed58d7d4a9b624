/**
 * Stores the latest version of each market dataset on the device, so that a page opens at once and without a
 * connection.
 */
import { store } from '../../foundation/store';
import { fetchFromServer } from '../requests/app-server';
import type {
  DayValue,
  FearAndGreedIndex,
  DatasetListItem,
  StoredMarketDataset,
  MarketDatasetId,
  MarketDatasetList,
  MarketDatasets,
  DatasetSummaries,
  TopCoinList,
} from './types';

type CachedDatasets = { [Id in MarketDatasetId]: StoredMarketDataset<MarketDatasets[Id]> } & {
  list: MarketDatasetList;
  top100: TopCoinList;
  'fng-direct': FearAndGreedIndex;
  caplong: { at: number; cap: DayValue[]; dom: DayValue[] };
};

const records = new Map<string, unknown>();

/** Returns the stored version of a dataset; null when there is none. */
export function getCachedDataset<Id extends keyof CachedDatasets>(id: Id): CachedDatasets[Id] | null {
  if (!records.has(id)) records.set(id, store.loadAux(`qz-mk-${id}`));
  return records.get(id) as CachedDatasets[Id] | null;
}

export function cacheMarketDataset<Id extends keyof CachedDatasets>(
  id: Id,
  record: CachedDatasets[Id],
): CachedDatasets[Id] {
  records.set(id, record);
  store.saveAux(`qz-mk-${id}`, record);
  return record;
}

/** Downloads a market dataset and stores it. A response without data never replaces stored data. */
export async function fetchDataset<Id extends MarketDatasetId>(id: Id): Promise<CachedDatasets[Id]> {
  const before = getCachedDataset(id);
  const have = before?.data && before.changedAt ? `?have=${encodeURIComponent(before.changedAt)}` : '';
  const { same, ...answer } = await fetchFromServer<StoredMarketDataset & { same?: boolean }>(
    `/markets/${id}${have}`,
    20_000,
  );
  // Another request may have stored newer data in the meantime.
  const now = getCachedDataset(id);
  const stays = (same || !answer.data) && now?.data;
  const data = stays && { data: stays, changedAt: same ? answer.changedAt : now.changedAt };
  return cacheMarketDataset(id, { ...answer, ...data, at: Date.now() } as CachedDatasets[Id]);
}

/** Downloads and stores the summaries of all market datasets. */
export async function fetchDatasetList(): Promise<MarketDatasetList> {
  const { items } = await fetchFromServer<{ items?: DatasetListItem[] }>('/markets', 15_000);
  return cacheMarketDataset('list', { items: items ?? [], at: Date.now() });
}

export function findDatasetSummary<Id extends MarketDatasetId>(
  items: readonly DatasetListItem[] | undefined,
  id: Id,
): DatasetSummaries[Id] | null {
  return (items?.find((item) => item.id === id)?.summary ?? null) as DatasetSummaries[Id] | null;
}
