/** The actions on an asset's sheet, as tiles. Most of them open the form of an operation. */
import { isPricedByCryptoExchange } from '../../diary/document/price-sources';
import { engine } from '../../diary/engine';
import type { Asset, OperationType } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { getLatestAssetPriceInDollars } from '../draft/market-price';
import { openOperationEditor } from '../operation/operation-form';
import { openMoveAssetSheet } from '../removal/move-asset-sheet';
import type { OperationPreset } from '../types';
import { type AssetAction, getOrderedAssetActions } from './tile-order';

interface Tile {
  label: string;
  sign: string;
  run(id: string, category: string | null): void;
}

function createFormOpener(
  type: OperationType,
  createPreset: (id: string, category: string | null) => OperationPreset,
): Tile['run'] {
  return (id, category) =>
    openOperationEditor(type, null, { ...createPreset(id, category), ...(category && { cat: category }) });
}

function createPresetAtCurrentPrice(id: string): OperationPreset {
  const asset = engine.asset(id);
  // The known price of a coin that isn't held may be old. The form fetches the current one.
  if (asset && isPricedByCryptoExchange(asset) && !engine.idsNow().has(id) && getLatestAssetPriceInDollars(id))
    return { asset: id };
  const price = getLatestAssetPriceInDollars(id) ?? (engine.isStable(asset) ? 1 : null);
  return price ? { asset: id, price, found: price } : { asset: id };
}

const TILES = new Map<string, Tile>(
  Object.entries({
    buy: { label: 'Покупка', sign: 'plus', run: createFormOpener('buy', createPresetAtCurrentPrice) },
    sell: { label: 'Продажа', sign: 'minus', run: createFormOpener('sell', createPresetAtCurrentPrice) },
    buyWith: {
      label: 'Покупка',
      sign: 'plus',
      // The category is that of the money, and not that of the bought asset.
      run: (fund, category) => openOperationEditor('buy', null, { fund, ...(category && { payCat: category }) }),
    },
    convert: { label: 'Конвертация', sign: 'swap', run: createFormOpener('transfer', (asset) => ({ asset })) },
    deposit: { label: 'Пополнение', sign: 'download', run: createFormOpener('deposit', createPresetAtCurrentPrice) },
    withdraw: { label: 'Вывод', sign: 'upload', run: createFormOpener('withdraw', createPresetAtCurrentPrice) },
    income: { label: 'Доход', sign: 'coins', run: createFormOpener('income', createPresetAtCurrentPrice) },
    loss: { label: 'Убыток', sign: 'trendDown', run: createFormOpener('loss', createPresetAtCurrentPrice) },
    adjust: { label: 'Корректировка', sign: 'tag', run: createFormOpener('adjust', (asset) => ({ asset })) },
    stake: { label: 'Стейкинг', sign: 'lock', run: (asset) => QZ.staking?.form(null, { asset }) },
    move: { label: 'Перенос', sign: 'layers', run: (id, category) => category && openMoveAssetSheet(category, id) },
  } satisfies Record<AssetAction, Tile>),
);

export function runAssetAction(action: string, asset: Asset, category: string | null): void {
  TILES.get(action)?.run(asset.id, category);
}

function renderTile(id: string): Markup | undefined {
  const found = TILES.get(id);
  const hint = id !== 'move' && html`title="${T('Перетащите, чтобы изменить порядок')}"`;
  return (
    found &&
    html`<button type="button" class="act" data-act="${id}" ${hint}>${icon(found.sign)}<span data-fit="8">${T(found.label)}</span></button>`
  );
}

function renderTileRow(ids: readonly string[]): Markup {
  return html`<div class="acts of-${ids.length}">${ids.map(renderTile)}</div>`;
}

/** Renders the buttons for the actions on an asset. The caller handles their clicks with `runAssetAction`. */
export function renderAssetActions(asset: Asset, category: string | null, isExtraOpen: boolean): Markup {
  const { main, extra } = getOrderedAssetActions(asset);
  return html`${renderTileRow(category ? [...main, 'move'] : main)}
    <button type="button" class="link" data-more aria-expanded="${String(isExtraOpen)}">${isExtraOpen ? T('Скрыть') : T('Ещё')}${icon(isExtraOpen ? 'chevU' : 'chevD')}</button>
    ${isExtraOpen && renderTileRow(extra)}`;
}
