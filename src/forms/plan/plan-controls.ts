/** Controls that the sheets of the portfolio's plan have in common. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import type { NumberField } from '../fields/number-field';
import { renderLabelAndValue } from '../removal/holdings-list';
import './plan.css';
import { formatNumber } from '../../foundation/text/numbers';
import { sum } from '../../foundation/lists';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

export function isEmptyOrNonNegative({ value }: NumberField): boolean {
  return value === null || value >= 0;
}

export function renderPercentTotal(label: string, percents: readonly NumberField[]): Markup {
  const total = sum(percents, ({ value }) => value || 0);
  return renderLabelAndValue(label, `${formatNumber(total, 1)}%`, Math.abs(total - 100) <= 0.05 ? 'pos' : 'neg');
}

export function renderPlanRowDeleteButton(rowIndex: number): Markup {
  return html`<button type="button" class="icon-btn" data-delete="${rowIndex}" aria-label="${T('Удалить')}">${icon('trash')}</button>`;
}

export function bindPlanRowDeleteButtons(root: HTMLElement, removeRow: (index: number) => void): void {
  root.addEventListener('click', (event) => {
    const index = findClosestTarget(event, '[data-delete]')?.dataset['delete'];
    if (index !== undefined) removeRow(Number(index));
  });
}
