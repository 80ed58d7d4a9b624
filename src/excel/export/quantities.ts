/** The sheet with quantities and prices, and the choice of assets for the whole workbook. */
import type { Asset, DayView } from '../../diary/types';
import { SHEET_NAMES, SHEET_LABELS } from '../monthly/layout';
import type { Workbook } from '../write/workbook';
import { DayTable } from './day-table';
import type { ExportPeriod } from './export-period';
import {
  createTitleStyle,
  PRICE_FORMAT,
  QUANTITY_FORMAT,
  EXCHANGE_RATE_FORMAT,
  getColumnWidthForHeader,
} from './styles';

/**
 * The ids of the assets that come first in the exported tables of quantities and of asset values. The other assets
 * follow in alphabetical order of their ids.
 */
const ASSET_ORDER = ['BTC', 'ETH', 'SOL', 'BNB', 'XMR', 'XAUT', 'COINon', 'MSTRon', 'CRCLon', 'USDT', 'USDC'];
const getAssetRank = (id: string): number => (ASSET_ORDER.includes(id) ? ASSET_ORDER.indexOf(id) : ASSET_ORDER.length);

export interface ExportedHoldings extends Pick<ExportPeriod, 'unitsBetween'> {
  /** The days whose holdings are known. */
  days: readonly DayView[];
  assets: readonly Asset[];
}

export function collectHoldings({ rows, getAsset, unitsBetween }: ExportPeriod): ExportedHoldings {
  const days = rows.filter(({ a }) => a && Object.keys(a).length > 0);
  const held = new Set<string>();
  for (const { a = {} } of days) for (const id in a) if (a[id]?.q) held.add(id);
  const assets = [...held]
    .toSorted((a, b) => getAssetRank(a) - getAssetRank(b) || a.localeCompare(b))
    .flatMap((id) => getAsset(id) ?? [])
    .filter(({ kind }) => kind !== 'manual');
  return { days, assets, unitsBetween };
}

/** The column of the asset's quantities. The next column has its prices. */
export function getQuantityColumn(assetIndex: number): number {
  return 1 + 2 * assetIndex;
}

export function writeQuantitiesSheet(workbook: Workbook, { days, assets }: ExportedHoldings): void {
  const table = new DayTable(workbook.sheet(SHEET_NAMES.quantities), days);
  table.sheet.tab = '2F80FF';
  table.addTitle(0, 2 * assets.length, SHEET_LABELS.quantities, { ...createTitleStyle(), size: 13 });
  table.addDateColumn(0, SHEET_LABELS.latest);
  for (const [assetIndex, { id, ticker }] of assets.entries()) {
    const column = getQuantityColumn(assetIndex);
    const quantities = days.map(({ a }) => a?.[id]?.q);
    const prices = days.map(({ a }) => a?.[id]?.p);
    table
      .addColumn(column, quantities, QUANTITY_FORMAT)
      .setHeader(ticker, getColumnWidthForHeader(ticker, 13))
      .setTotalToLastFigure();
    table
      .addColumn(column + 1, prices, id === 'USDT' ? EXCHANGE_RATE_FORMAT : PRICE_FORMAT)
      .setSecondaryHeader(SHEET_LABELS.price, 11)
      .setTotalToLastFigure(PRICE_FORMAT);
  }
}
