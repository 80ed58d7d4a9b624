/**
 * The sheet in which an alert rule is added or edited. Rules on liquidations, Bitcoin news and drawings have sheets of
 * their own.
 */
import type { JumpTarget, StoredAlertRule, AlertType } from '../../diary/document/alert-records';
import { FormFields } from '../../forms/fields/form-fields';
import { NumberFields } from '../../forms/fields/number-field';
import { formatNumberForInput } from '../../forms/fields/number-format';
import { AssetPricePoller } from '../../forms/operation/asset-price-watcher';
import { getSmallNumberDecimals } from '../../foundation/text/numbers';
import { on } from '../../foundation/bus';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import type { Sheet, SheetButton } from '../../foundation/ui/sheets/sheets';
import { loadWatchedValueSamples } from '../check/watched-value-samples';
import { deleteAlertRule, saveAlertRule } from '../edits/save-rules';
import { findAlertRule } from '../rules/rule-list';
import {
  createRuleDraft,
  findDraftError,
  getRuleFieldsToStore,
  isThresholdRule,
  changeAlertTypeOfDraft,
} from './rule-draft';
import { renderRuleFields, suggestThresholdDirection } from './rule-fields';
import './sheets.css';
import { $, createElementFromMarkup } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { toast } from '../../foundation/ui/toasts';

function getValueDecimals({ type }: StoredAlertRule, value: number): number {
  return type === 'price' ? getSmallNumberDecimals(value) : type === 'value' ? 4 : type === 'plan' ? 1 : 2;
}

export function createDeleteRuleButton(ruleId: string, onDone?: () => void): SheetButton {
  const onClick = (sheet: Sheet): void => {
    sheet.close();
    deleteAlertRule(ruleId);
    onDone?.();
  };
  return { text: T('Удалить'), cls: 'danger', icon: 'trash', onClick };
}

/** Opens the sheet in which a rule is added or edited. `onDone` is called after the rule was saved or deleted. */
export function openAlertForm(ruleId?: string | null, onDone?: () => void): Sheet {
  const stored = findAlertRule(ruleId);
  const storedRule = stored && { ...stored };
  const draft = createRuleDraft(storedRule);
  const initialState = storedRule ? { at: Date.now(), fields: getRuleFieldsToStore(draft) } : undefined;
  const body = createElementFromMarkup(html`<div class="form"></div>`);
  const fields = new FormFields();
  const numbers = new NumberFields(body, draw);
  const valueField = numbers.add(draft.value ?? null, (number) =>
    formatNumberForInput(number, getValueDecimals(draft, number ?? 0)),
  );

  const priceWatcher = new AssetPricePoller();
  let isSideChosen = storedRule !== null && isThresholdRule(storedRule);

  function draw(): void {
    const form = { draft, own: storedRule, value: valueField, fields };
    priceWatcher.watchAssets([draft.asset]);
    if (!isSideChosen) draft.cond = suggestThresholdDirection(form);
    numbers.draw(renderRuleFields(form));
    fields.writeValues(body);
  }

  function save(sheet: Sheet): void {
    draft.value = valueField.value ?? undefined;
    const problem = findDraftError(draft);
    if (problem) {
      toast(problem.text, 'err');
      if (problem.field === 'value') numbers.focus(valueField);
      return;
    }
    sheet.close();
    saveAlertRule(storedRule?.id, getRuleFieldsToStore(draft), { opened: initialState });
    onDone?.();
  }

  body.addEventListener('click', (event) => {
    const { type, target, window, repeat } = (event.target as Element).closest('button')?.dataset ?? {};
    if (type && type !== draft.type) {
      changeAlertTypeOfDraft(draft, type as AlertType);
      valueField.set(null);
    } else if (target) draft.target = target as JumpTarget;
    else if (window) draft.window = Number(window);
    else if (repeat) draft.repeat = repeat as StoredAlertRule['repeat'];
    else return;
    draw();
  });
  for (const event of ['input', 'change']) {
    body.addEventListener(event, ({ target }) => {
      const { dataset, value: text } = target as HTMLInputElement;
      if (!dataset['f']) return;
      const isOtherAsset = dataset['f'] === 'asset' && text !== draft.asset;
      Object.assign(draft, { [dataset['f']]: text });
      // The stored price is that of the former asset.
      if (isOtherAsset && draft.type === 'price' && valueField.value === storedRule?.value) {
        valueField.set(null);
        isSideChosen = false;
      }
      isSideChosen ||= dataset['f'] === 'cond';
      draw();
    });
  }

  draw();
  void loadWatchedValueSamples().then(draw);
  const unsubscribe = on('live', draw);
  const sheet = openSheet({
    title: storedRule ? T('Оповещение') : T('Новое оповещение'),
    cls: 'alert-form',
    body,
    buttons: [
      ...(storedRule ? [createDeleteRuleButton(storedRule.id, onDone)] : []),
      { text: T('Сохранить'), cls: 'primary', icon: 'check', onClick: save },
    ],
    onClose() {
      unsubscribe();
      priceWatcher.stopWatching();
    },
  });
  $('.chip.active', body)?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  return sheet;
}
