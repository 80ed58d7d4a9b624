import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { Asset, NewOperation } from '../../diary/types';
import { QZ } from '../../foundation/qz';
import { ex } from '../../market/ex';
import { applyExchangeLetterCase } from '../../market/exchanges/exchanges';
import type { ValidationProblem } from '../draft/validation';
import { NO_CAT } from '../category/guess';
import { findExistingAsset } from './existing-asset';

/** With categories off nobody chooses one: stablecoins belong to the fund, all else lies together. */
export function withDefaultCategory(asset: Asset): Asset {
  if (app.categoriesOn() || engine.category(asset.cat)) return asset;
  return { ...asset, cat: engine.isStable(asset) ? engine.fundName() : NO_CAT };
}

/** The pair as its source writes it; the average knows pairs to USDT only. */
function symbolOf({ source, sym }: Asset): string | null {
  if (!sym) return null;
  if (source === 'aggregate') return ex.aggregateSymbol(source, sym);
  return applyExchangeLetterCase(source, sym);
}

export function validateAsset(asset: Asset, builtin?: string): ValidationProblem | null {
  const { ticker, cat, kind, source, tv } = asset;
  if (!ticker) return { text: 'Укажите тикер', field: 'ticker' };
  if (!cat) return { text: 'Выберите категорию', field: 'cat' };
  if (builtin || kind !== 'market') return null;
  if (source === 'tv') return tv ? null : { text: 'Выберите инструмент TradingView', field: 'tv' };
  return symbolOf(asset) ? null : { text: 'Выберите инструмент', field: 'sym' };
}

function written(asset: Asset): Asset {
  const onTv = asset.source === 'tv';
  return { ...asset, sym: onTv ? null : symbolOf(asset), tv: onTv ? asset.tv?.toUpperCase() : undefined };
}

/** A new one, or one of the list, which may have got another name while the form was open. */
function homeOf(cat: string): string {
  return engine.categoryCalled(engine.catAlias(cat)).name;
}

/** Everything but the id may change: operations name an asset by it. */
export function updateAsset(asset: Asset): void {
  // Another tab may have replaced the diary since the form was opened.
  const stored = engine.asset(asset.id) ?? engine.addAsset(asset);
  const instrument = (): string => String([engine.mk(stored), stored.tv]);
  const [before, former] = [instrument(), { ...stored }];
  Object.assign(stored, written(asset));
  if (instrument() !== before) {
    engine.doubtCloses((id) => id === asset.id);
    QZ.alerts?.followAsset(former, stored);
  }
  if (!stored.ex) delete stored.ex;
  for (const [key, value] of Object.entries(stored)) if (value === undefined) Reflect.deleteProperty(stored, key);
  stored.cat = homeOf(asset.cat);
  QZ.api?.recat();
  engine.rebuild();
}

function make(asset: Asset, builtin?: string): Asset {
  const known = builtin ? engine.ensureBuiltin(builtin) : findExistingAsset(asset);
  if (!known) return engine.addAsset({ ...written(asset), cat: homeOf(asset.cat) });
  const { name, color, cat } = asset;
  // What is held stays in its category; only the purchase goes into the one that was chosen.
  const moves = builtin !== undefined || known.archived;
  return Object.assign(known, {
    name: name || known.name,
    color: color || known.color,
    ...(moves && { cat: homeOf(cat) }),
    archived: false,
  });
}

/** Adds the asset and, when there is one, its first purchase. */
export function addAssetWithPurchase(
  asset: Asset,
  builtin: string | undefined,
  purchase: NewOperation | undefined,
): Asset {
  const made = make(asset, builtin);
  const cat = purchase?.cat && homeOf(purchase.cat);
  if (purchase) engine.addOp({ ...purchase, asset: made.id, ...(cat && { cat }) });
  else engine.rebuild();
  if (engine.isTv(made)) {
    app.mapPrices();
    void app.tvTick();
  }
  return made;
}
