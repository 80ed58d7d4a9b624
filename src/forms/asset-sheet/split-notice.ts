/**
 * Returns a notice that the diary lacks a split of the share; false if no split is missing. The notice has a button
 * that corrects the quantity, except in a portfolio that is filled automatically.
 */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type MarkupPart } from '../../foundation/text/markup';
import { formatDate } from '../../foundation/time/date-text';
import { isManualEntryLocked } from '../manual-entry';
import { addOperationAndDetectedSplits, findFirstMissedSplit, createSplitCorrection } from '../missed-splits';
import { formatUnitsWithTicker } from '../removal/holdings-list';

export function renderMissedSplitNotice(asset: Asset): MarkupPart {
  const missed = findFirstMissedSplit(asset);
  if (!missed) return false;
  const [a, b] = [missed.before, missed.after].map((units) => formatUnitsWithTicker(asset.id, units));
  const text = T('Сплит акций {d}: в дневнике осталось {a}, а стало {b}.', { d: formatDate(missed.d, 'num'), a, b });
  return html`<div class="asset-note">${icon('info')}<div><p>${text}</p>${!isManualEntryLocked() && html`<button type="button" class="btn sm" data-split="${asset.id}">${T('Исправить количество')}</button>`}</div></div>`;
}

/**
 * Adds the operation for a missed share split to the diary. Does nothing if the split has been entered in the meantime,
 * or if the portfolio is filled automatically.
 */
export async function correctMissedSplit(assetId: string): Promise<void> {
  const asset = engine.asset(assetId);
  const missed = asset && findFirstMissedSplit(asset);
  if (!missed || isManualEntryLocked()) return;
  addOperationAndDetectedSplits(createSplitCorrection(missed));
  await app.afterDataChange(T('Операция добавлена — портфель пересчитан'));
}
