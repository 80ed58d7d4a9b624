/**
 * The sheet for an alert on a drawing. The user can only change here whether the alert repeats, since the line itself
 * is moved on the chart.
 */
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { saveAlertRule } from '../edits/save-rules';
import { findAlertRule } from '../rules/rule-list';
import { describeAlertRule } from '../rules/rule-texts';
import { renderRepeatField } from './rule-fields';
import { createDeleteRuleButton } from './rule-form';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { createElementFromMarkup } from '../../foundation/ui/elements';

/**
 * Opens the sheet for an alert on a drawing, or returns null if the rule doesn't exist. `onDone` is called after the
 * rule was saved or deleted.
 */
export function openDrawingAlertForm(ruleId: string, onDone?: () => void): Sheet | null {
  const rule = findAlertRule(ruleId);
  if (!rule) return null;
  let repeat: StoredAlertRule['repeat'] = rule.repeat === 'each' ? 'each' : 'once';
  const body = createElementFromMarkup(html`<div class="form"></div>`);
  const note = `${T('Рисунок двигается на графике — оповещение следует за ним.')} ${T('Проверка идёт, пока приложение открыто.')}`;
  const draw = () =>
    reconcileHtml(body, html`<p class="sub">${describeAlertRule(rule)}</p>${renderRepeatField(repeat, 'each', note)}`);
  body.addEventListener('click', ({ target }) => {
    repeat =
      ((target as Element).closest('button')?.dataset['repeat'] as StoredAlertRule['repeat'] | undefined) ?? repeat;
    draw();
  });
  const save = (sheet: Sheet): void => {
    const { key, draw: drawing, title, name } = rule;
    sheet.close();
    saveAlertRule(ruleId, { type: 'draw', key, draw: drawing, title, name, repeat });
    onDone?.();
  };
  draw();
  return openSheet({
    title: T('Пересечение рисунка'),
    body,
    buttons: [
      createDeleteRuleButton(ruleId, onDone),
      { text: T('Сохранить'), cls: 'primary', icon: 'check', onClick: save },
    ],
  });
}
