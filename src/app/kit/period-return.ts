/** Selects the return that is shown for a period, and explains it. */
import type { PeriodStats } from '../../diary/figures/returns';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { vibrate } from '../../foundation/ui/elements';
import { showMessageDialog } from '../../foundation/ui/sheets/dialogs';
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import { explainOperationsBeforeFirstValuedDay } from './valuation-start';

/** The return on invested money if it is known, else the time-weighted return. */
export function getPeriodReturn(stats: Pick<PeriodStats, 'mwr' | 'twr'> | null | undefined): number | null {
  if (!stats) return null;
  return stats.mwr != null && Number.isFinite(stats.mwr) ? stats.mwr : stats.twr;
}

/**
 * A button that opens the explanation of returns. Its clicks are handled by `openReturnInfoOnClick`. `period` is "ALL"
 * beside the return of the whole history, whose explanation also says from which day values are known.
 */
export function renderReturnInfoButton(period = ''): Markup {
  return html`<button type="button" class="icon-btn sm" data-ret-info="${period}" aria-label="${T('Как считается доходность')}">${icon('info')}</button>`;
}

/** Opens a dialog that explains how returns are calculated. */
export function openReturnInfo(period?: string): void {
  const invested = T(
    'Доходность на вложения — доход за период, делённый на капитал, который в нём работал: стоимость в начале плюс пополнения минус выводы, с учётом того, сколько дней они были в портфеле. У неё всегда тот же знак, что у дохода в деньгах.',
  );
  const assets = T(
    'TWR — доходность самих активов: дни периода перемножены друг на друга, и неважно, когда пришли деньги. Так считают фонды, чтобы сравнивать управляющих. TWR бывает ниже нуля при доходе в плюсе: портфель падал, пока был небольшим, а рос — когда стал больше после пополнений.',
  );
  const paragraphs = [invested, assets, period === 'ALL' && explainOperationsBeforeFirstValuedDay()].filter(Boolean);
  void showMessageDialog(T('Как считается доходность'), paragraphs.join('\n\n'));
}

/**
 * Opens the explanation of returns when its button is clicked. The click is handled before other elements receive it,
 * because the button often stands on a clickable card.
 */
export function openReturnInfoOnClick(): void {
  document.addEventListener(
    'click',
    (event) => {
      const button = findClosestTarget(event, '[data-ret-info]');
      if (!button) return;
      event.preventDefault();
      event.stopPropagation();
      vibrate();
      openReturnInfo(button.dataset['retInfo']);
    },
    true,
  );
}
