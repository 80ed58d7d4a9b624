/** Which actions an asset's sheet offers, and in which order. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { ManualOperationType } from '../../diary/ledger/operations';
import type { Asset } from '../../diary/types';
import { recordOrEmpty } from '../../foundation/type-guards';

const MAX_STORED_ACTIONS = 30;

export type AssetAction =
  | 'buy'
  | 'sell'
  | 'buyWith'
  | 'convert'
  | 'deposit'
  | 'withdraw'
  | 'income'
  | 'loss'
  | 'adjust'
  | 'stake'
  | 'move';

/**
 * For each type of operation, the button in an asset's sheet that opens the form for this operation. Stablecoins can
 * have another button than other assets. Null if there is no such button.
 */
const ACTION_BY_OPERATION: Record<ManualOperationType, Record<'stable' | 'market', AssetAction | null>> = {
  buy: { stable: 'buyWith', market: 'buy' },
  sell: { stable: null, market: 'sell' },
  transfer: { stable: 'convert', market: 'convert' },
  deposit: { stable: 'deposit', market: 'deposit' },
  withdraw: { stable: 'withdraw', market: 'withdraw' },
  income: { stable: 'income', market: 'income' },
  loss: { stable: 'loss', market: 'loss' },
  adjust: { stable: 'adjust', market: 'adjust' },
  realloc: { stable: null, market: null },
};

/** How many action buttons an asset's sheet shows before the user opens the others. */
const MAIN_ACTION_COUNT = { stable: 4, market: 3 };

function getAssetGroup(asset: Asset): keyof typeof MAIN_ACTION_COUNT {
  return engine.isStable(asset) ? 'stable' : 'market';
}

function readStoredOrders(): Record<string, unknown> {
  const orders = engine.get()?.settings.assetActOrder;
  return recordOrEmpty(orders);
}

/** The user's own order of the actions; empty if the user hasn't changed it. */
function getUserOrder(asset: Asset): string[] {
  const order = readStoredOrders()[getAssetGroup(asset)];
  return Array.isArray(order) ? order.filter((name) => typeof name === 'string').slice(0, MAX_STORED_ACTIONS) : [];
}

export function getOrderedAssetActions(asset: Asset): { main: string[]; extra: string[] } {
  const group = getAssetGroup(asset);
  const mainCount = MAIN_ACTION_COUNT[group];
  const actions: string[] = Object.values(ACTION_BY_OPERATION).flatMap((tile) => tile[group] ?? []);
  const availableActions = asset.kind === 'market' || asset.kind === 'cash' ? [...actions, 'stake'] : actions;
  const ordered = [
    ...new Set([...getUserOrder(asset).filter((id) => availableActions.includes(id)), ...availableActions]),
  ];
  return { main: ordered.slice(0, mainCount), extra: ordered.slice(mainCount) };
}

export function moveAssetAction(asset: Asset, dragged: string, target: string): boolean {
  const { main, extra } = getOrderedAssetActions(asset);
  const order = [...main, ...extra];
  const [from, to] = [order.indexOf(dragged), order.indexOf(target)];
  const settings = engine.get()?.settings;
  if (!settings || from < 0 || to < 0 || from === to) return false;
  settings.assetActOrder = {
    ...readStoredOrders(),
    [getAssetGroup(asset)]: order.toSpliced(from, 1).toSpliced(to, 0, dragged),
  };
  app.save();
  return true;
}
