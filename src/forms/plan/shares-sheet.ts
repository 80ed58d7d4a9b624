/** The sheet in which the planned shares of the assets in a category are edited. */
import { app } from '../../app/app';
import { formatMoneyToCents } from '../../app/kit/format-money';
import { engine } from '../../diary/engine';
import { getWholeShare } from '../../diary/figures/structure';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { sanitizeColor, renderColorSwatch } from '../../foundation/pictures/colors';
import { html, type Markup } from '../../foundation/text/markup';
import { refuseManualEntryIfLocked } from '../manual-entry';
import { getAssetTickerOrId } from '../draft/asset-ticker';
import { type NumberField, NumberFields } from '../fields/number-field';
import { createNumberFormatter } from '../fields/number-format';
import { renderLabelAndValue } from '../removal/holdings-list';
import {
  renderPlanRowDeleteButton,
  isEmptyOrNonNegative,
  bindPlanRowDeleteButtons,
  renderPercentTotal,
} from './plan-controls';
import {
  splitPercentEqually,
  getPlannedAssetWeightsInCategory,
  setPlannedAssetWeightsInCategory,
  compareAssetValuesWithPlan,
  convertWeightToPercent,
} from './category-plan';
import { openSheet } from '../../foundation/ui/sheets/sheets';

interface AssetShareRow {
  id: string;
  /**
   * The current value of the asset in the category, in dollars: 0 if the category doesn't hold the asset, null if the
   * price of a held asset is unknown.
   */
  value: number | null;
  /** The asset's planned share of the category, in per cent. */
  share: NumberField;
}

const formatAmount = (dollars: number | null): string => formatMoneyToCents(dollars, app.live);

function renderRow({ id, value: worth, share }: AssetShareRow, index: number, base: number): Markup {
  const note = T('сейчас {a} → по плану {b}', {
    a: formatAmount(worth),
    b: formatAmount((Math.max(0, share.value || 0) / 100) * base),
  });
  return html`<li>${renderColorSwatch(sanitizeColor(engine.asset(id)?.color))}
    <div><b class="ell">${getAssetTickerOrId(id)}</b><p class="hint">${note}</p></div>
    ${share.renderInput({ label: getAssetTickerOrId(id), unit: '%' })}${renderPlanRowDeleteButton(index)}</li>`;
}

function renderAddAssetField(rows: readonly AssetShareRow[]): Markup {
  const free = engine.activeAssets().filter(({ id }) => !rows.some((row) => row.id === id));
  const options = free.map(({ id, ticker }) => html`<option value="${id}">${ticker}</option>`);
  const label = T('Добавить актив');
  return html`<div class="in">${icon('plus')}<select aria-label="${label}"><option value="">${label}</option>${options}</select>${icon('chevD')}</div>`;
}

/**
 * Opens the sheet with the planned shares of a category's assets. Does nothing until the portfolio's current values
 * have been calculated.
 */
export function openPlannedSharesSheet(categoryName: string): void {
  if (refuseManualEntryIfLocked('cats') || !app.live) return;
  const category = engine.allocation(app.live).rows.find(({ name }) => name === categoryName);
  if (!category) return;
  const items = engine.composition(app.live)[categoryName] ?? [];
  const { base, list } = compareAssetValuesWithPlan(
    category,
    getPlannedAssetWeightsInCategory(requireOpenDiary(), categoryName, items),
    items,
  );
  const figures = [
    renderLabelAndValue(category.plan > 0 ? T('План категории') : T('Стоимость категории'), formatAmount(base)),
    renderLabelAndValue(T('Сейчас в категории'), formatAmount(category.value)),
  ];
  const sheet = openSheet({
    title: T('Доли в «{c}»', { c: T(categoryName) }),
    buttons: [
      { text: T('Поровну'), icon: 'layers', onClick: shareEqually },
      { text: T('Сохранить'), cls: 'primary', icon: 'check', onClick: save },
    ],
  });
  const numbers = new NumberFields(sheet.body, draw);
  const getValue = (id: string): number | null => {
    const held = items.find((item) => item.id === id);
    return held && !(held.p > 0) ? null : (held?.v ?? 0);
  };
  const createRow = (id: string, plan: number): AssetShareRow => ({
    id,
    value: getValue(id),
    share: numbers.add(convertWeightToPercent(plan), createNumberFormatter(2)),
  });
  const rows = list.map(({ id, plan }) => createRow(id, plan));

  function draw(): void {
    const sum = renderPercentTotal(
      T('Сумма долей'),
      rows.map(({ share }) => share),
    );
    const wholeShare = getWholeShare(rows.map(({ share }) => (share.value ?? 0) / 100));
    const listed = rows.map((row, index) => renderRow(row, index, base / wholeShare));
    numbers.draw(
      html`<div class="form"><dl class="slip">${figures}${sum}</dl><ul class="plan-rows">${listed}</ul>${renderAddAssetField(rows)}</div>`,
    );
  }

  function shareEqually(): void {
    const planned = rows.filter(({ share }) => (share.value ?? 0) > 0);
    const sharedRows = planned.length > 0 ? planned : rows;
    for (const [index, percent] of splitPercentEqually(sharedRows.length).entries())
      sharedRows[index]?.share.set(percent);
    draw();
  }

  function save(): void {
    const invalidRow = rows.find(({ share }) => !isEmptyOrNonNegative(share));
    if (invalidRow) return numbers.refuse(invalidRow.share, T('Укажите значение'));
    setPlannedAssetWeightsInCategory(
      requireOpenDiary(),
      categoryName,
      rows.map(({ id, share }) => [id, share.value ?? 0]),
    );
    sheet.close();
    void app.afterDataChange(T('Доли сохранены'));
  }

  bindPlanRowDeleteButtons(sheet.body, (index) => {
    rows.splice(index, 1);
    draw();
  });
  sheet.body.addEventListener('change', ({ target }) => {
    if (!(target instanceof HTMLSelectElement) || !target.value) return;
    const id = target.value;
    const row = createRow(id, 0);
    target.value = '';
    rows.push(row);
    draw();
    numbers.focus(row.share);
  });
  draw();
}
