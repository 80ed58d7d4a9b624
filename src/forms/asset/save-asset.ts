import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { Asset, NewOperation } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { ex } from '../../market/ex';
import { applyExchangeLetterCase } from '../../market/exchanges/exchanges';
import type { ValidationProblem } from '../draft/validation';
import { DEFAULT_ASSET_CATEGORY } from '../category/guess-category';
import { prepareAssetCategoryChange } from '../holdings/asset-category';
import { mergeConcurrentChanges } from '../operation/concurrent-changes';
import { applyHoldingsChangeToDiary } from '../holdings/holdings-change';
import { getCurrentChangeContext } from '../holdings/save-change';
import { findAssetWithSameInstrument } from './existing-asset';

/**
 * Returns a copy of the asset in a default category if the user doesn't use categories and the asset's category doesn't
 * exist. The default is the cash fund for a stablecoin, and `DEFAULT_ASSET_CATEGORY` for any other asset.
 */
export function assignDefaultCategoryIfCategoriesOff(asset: Asset): Asset {
  if (app.categoriesOn() || engine.category(asset.cat)) return asset;
  return { ...asset, cat: engine.isStable(asset) ? engine.fundName() : DEFAULT_ASSET_CATEGORY };
}

/**
 * Returns the pair as its exchange writes it. Null if no pair is selected, or if the average price of all exchanges is
 * selected and the pair isn't traded against USDT.
 */
function normalizeSymbol({ source, sym }: Asset): string | null {
  if (!sym) return null;
  if (source === 'aggregate') return ex.aggregateSymbol(source, sym);
  return applyExchangeLetterCase(source, sym);
}

export function validateAsset(asset: Asset, builtinId?: string): ValidationProblem | null {
  const { ticker, cat, kind, source, tv } = asset;
  if (!ticker) return { text: 'Укажите тикер', field: 'ticker' };
  if (!cat) return { text: 'Выберите категорию', field: 'cat' };
  if (builtinId || kind !== 'market') return null;
  if (source === 'tv') return tv ? null : { text: 'Выберите инструмент TradingView', field: 'tv' };
  return normalizeSymbol(asset) ? null : { text: 'Выберите инструмент', field: 'sym' };
}

function toStoredAsset(asset: Asset): Asset {
  const onTv = asset.source === 'tv';
  return { ...asset, sym: onTv ? null : normalizeSymbol(asset), tv: onTv ? asset.tv?.toUpperCase() : undefined };
}

/**
 * Returns the category's current name, because the category may have been renamed while the form was open. Creates the
 * category if it doesn't exist.
 */
function findOrCreateCategory(categoryName: string): string {
  return engine.categoryCalled(engine.catAlias(categoryName)).name;
}

function changeCategory(asset: Asset, categoryName: string): void {
  const category = findOrCreateCategory(categoryName);
  const context = getCurrentChangeContext();
  applyHoldingsChangeToDiary(context.doc, prepareAssetCategoryChange(context, asset, category));
}

/** The fields that describe the selected instrument. They are correct only together. */
const INSTRUMENT_FIELDS = ['kind', 'source', 'sym', 'tv', 'cur', 'tvType', 'logo'] as const;

/**
 * Returns the stored asset with the user's changes. If the user has selected another instrument, all of its fields are
 * the user's, because another tab may have selected a third one.
 */
function applyFormChanges(edited: Asset, opened: Partial<Asset>, stored: Asset): Asset {
  const asset = mergeConcurrentChanges(edited, opened, stored);
  if (INSTRUMENT_FIELDS.every((key) => edited[key] === opened[key])) return asset;
  return { ...asset, ...Object.fromEntries(INSTRUMENT_FIELDS.map((key) => [key, edited[key]])) };
}

/**
 * Saves an edited asset. Its id stays the same even if the ticker changes, because operations refer to the asset by
 * this id. `opened` is the asset as it was when the form opened; with it, changes that another tab has stored since
 * then are kept.
 */
export function updateAsset(edited: Asset, opened?: Partial<Asset>): void {
  // Another tab may have replaced the diary since the form was opened, so the asset may be missing.
  const found = engine.asset(edited.id);
  const stored = found ?? engine.addAsset(edited);
  const asset = toStoredAsset(opened && found ? applyFormChanges(edited, opened, found) : edited);
  const getInstrument = (): string => String([engine.mk(stored), stored.tv]);
  const [previousInstrument, previousAsset] = [getInstrument(), { ...stored }];
  Object.assign(stored, asset, { cat: stored.cat });
  if (getInstrument() !== previousInstrument) {
    engine.doubtCloses((id) => id === asset.id);
    QZ.alerts?.followAsset(previousAsset, stored);
  }
  if (!stored.ex) delete stored.ex;
  for (const key of Object.keys(stored))
    if (asset[key as keyof Asset] === undefined) Reflect.deleteProperty(stored, key);
  changeCategory(stored, asset.cat);
  QZ.api?.recat();
  engine.rebuild();
}

function addOrRestoreAsset(asset: Asset, builtinId?: string): Asset {
  const existing = builtinId ? engine.ensureBuiltin(builtinId) : findAssetWithSameInstrument(asset);
  if (!existing) return engine.addAsset({ ...toStoredAsset(asset), cat: findOrCreateCategory(asset.cat) });
  const { name, color, cat } = asset;
  // Built-in stablecoins, the dollar and archived assets are moved to the selected category. Any other asset keeps its
  // category, and only the purchase goes into the selected one.
  if (builtinId !== undefined || existing.archived) changeCategory(existing, cat);
  return Object.assign(existing, { name: name || existing.name, color: color || existing.color, archived: false });
}

/**
 * Adds the asset, together with its first purchase if there is one, and returns the stored asset. If the diary already
 * has the asset, that one is used, and is restored if it was archived.
 */
export function addOrRestoreAssetWithPurchase(
  asset: Asset,
  builtinId: string | undefined,
  purchase: NewOperation | undefined,
): Asset {
  const storedAsset = addOrRestoreAsset(asset, builtinId);
  const cat = purchase?.cat && findOrCreateCategory(purchase.cat);
  if (purchase) engine.addOp({ ...purchase, asset: storedAsset.id, ...(cat && { cat }) });
  else engine.rebuild();
  if (engine.isTv(storedAsset)) {
    app.mapPrices();
    void app.tvTick();
  }
  return storedAsset;
}
