import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import type { SheetButton } from '../../foundation/ui/sheets/sheets';
import { isFilledFromLinkedAccount, refuseManualEntryIfLocked } from '../manual-entry';
import { getLastKnownPriceOrZero } from '../draft/market-price';
import { prepareCategoryDeletion, type DeletionMode } from '../holdings/category-deletion';
import { getHoldingsInCategory } from '../holdings/moves';
import { getCurrentChangeContext, saveHoldingsChange } from '../holdings/save-change';
import type { CategoryHolding } from '../holdings/write-off';
import { renderHoldingsList } from './holdings-list';
import {
  readDestinationCategory,
  renderDestinationCategoryField,
  getDefaultDestinationCategory,
} from './destination-category';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { toast } from '../../foundation/ui/toasts';
import { sum } from '../../foundation/lists';

function renderHoldingsWarning(held: readonly CategoryHolding[]): Markup {
  if (held.length === 0)
    return html`<p class="sub">${T('Категория пустая. История и прошлые операции сохранятся.')}</p>`;
  const value = sum(held, ({ id, q }) => q * getLastKnownPriceOrZero(id));
  const warning = T(
    'В категории есть активы на {v}. Сначала переведите их в другую категорию — иначе они будут удалены вместе с категорией.',
    { v: vc.money(value, app.live) },
  );
  return html`<p class="warnbox">${icon('info')}${warning}</p>${renderHoldingsList(held)}`;
}

function renderBody(name: string, held: readonly CategoryHolding[], defaultTarget: string): Markup {
  const isFund = name === engine.fundName();
  const label = held.length > 0 ? T('Перевести в категорию') : isFund && T('Фондом для покупок станет');
  const role = isFund && T('«{c}» — фонд для покупок: эта роль перейдёт выбранной категории.', { c: T(name) });
  return html`<div class="form">${renderHoldingsWarning(held)}${label && renderDestinationCategoryField(label, name, defaultTarget)}${role && html`<p class="hint">${role}</p>`}</div>`;
}

/**
 * Asks what happens to the category's holdings and deletes the category. The only category of a portfolio can't be
 * deleted.
 */
export function openCategoryDeletionSheet(category: string, onDeleted?: () => void): void {
  if (refuseManualEntryIfLocked('cats') || !engine.category(category)) return;
  const defaultTarget = getDefaultDestinationCategory(category);
  if (defaultTarget === undefined) return toast(T('Это единственная категория — её можно только переименовать'), 'err');
  const held = getHoldingsInCategory(engine.allocNow(), category).filter(({ q }) => q > 0);

  const button = (
    text: string,
    style: 'danger' | 'primary',
    mode: DeletionMode,
    successMessage: string,
  ): SheetButton => ({
    text,
    cls: style,
    icon: style === 'danger' ? 'trash' : 'swap',
    onClick(sheet) {
      saveHoldingsChange(
        prepareCategoryDeletion(
          getCurrentChangeContext(),
          category,
          readDestinationCategory(sheet.body, defaultTarget),
          mode,
        ),
        sheet,
        successMessage,
      );
      onDeleted?.();
    },
  });
  const drop = button(T('Удалить со средствами'), 'danger', 'drop', T('Категория удалена вместе со средствами'));
  const move = button(T('Перевести и удалить'), 'primary', 'move', T('Активы переведены, категория удалена'));
  const withAssets = isFilledFromLinkedAccount() ? [move] : [drop, move];
  openSheet({
    title: T('Удалить категорию «{c}»?', { c: T(category) }),
    cls: 'confirm-sheet',
    stack: true,
    body: renderBody(category, held, defaultTarget),
    buttons: held.length > 0 ? withAssets : [button(T('Удалить'), 'danger', 'move', T('Категория удалена'))],
  });
}
