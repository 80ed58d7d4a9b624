/** Opens the sheet in which the user replaces an asset's calculated average purchase price with their own. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { sumpf } from '../../app/sumpf';
import type { Asset } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import type { SheetButton } from '../../foundation/ui/sheets/sheets';
import { refuseManualEntryIfLocked } from '../manual-entry';
import { isPositiveAmount } from '../draft/operation-draft';
import { NumberFields } from '../fields/number-field';
import { formatPriceForInput } from '../fields/number-format';
import { findHeldAssetRow } from './asset-price';
import { hasFinePointer } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { formatDate } from '../../foundation/time/date-text';

export function openAveragePurchasePriceSheet(asset: Asset, onChange: () => void): void {
  // A combined portfolio is rebuilt from its members and would lose the price, so no price can be entered there.
  if (sumpf.isSum() && refuseManualEntryIfLocked()) return;
  const row = findHeldAssetRow(asset, null);
  const useHistoryButton: SheetButton = {
    text: T('По истории'),
    icon: 'refresh',
    onClick: () => saveAveragePrice(null, T('Цена считается по истории')),
  };
  const sheet = openSheet({
    title: T('Средняя цена покупки {t}', { t: asset.ticker }),
    cls: 'confirm-sheet',
    stack: true,
    buttons: [
      ...(engine.asset(asset.id)?.entry ? [useHistoryButton] : []),
      { text: T('Сохранить'), cls: 'primary', icon: 'check', onClick: save },
    ],
  });
  const numbers = new NumberFields(sheet.body, draw);
  const price = numbers.add(row?.avg ?? null, formatPriceForInput);

  function draw(): void {
    const explanation = T(
      'По умолчанию цена считается по истории: с первого отчёта с количеством активов ({d}) и дальше по операциям. Если вы знаете свою настоящую цену покупки, впишите её — «С покупки» будет считаться от неё, а следующие покупки и продажи изменят её как обычно.',
      { d: row?.since ? formatDate(row.since, 'num') : '—' },
    );
    numbers.draw(
      html`<div class="form">${price.field({ label: T('Ваша средняя цена, $'), money: '$' })}<p class="hint">${explanation}</p></div>`,
    );
  }

  function saveAveragePrice(averagePrice: number | null, successMessage: string): void {
    engine.setEntryPrice(asset.id, averagePrice);
    sheet.close();
    void app.afterDataChange(successMessage);
    onChange();
  }

  function save(): void {
    if (isPositiveAmount(price.value)) saveAveragePrice(price.value, T('Цена покупки сохранена'));
    else numbers.refuse(price, T('Укажите цену'));
  }

  draw();
  if (hasFinePointer()) numbers.focus(price);
}
