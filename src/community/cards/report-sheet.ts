import { showRequestError } from '../../account/client/show-request-error';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { delegateClicks } from '../../foundation/ui/click-delegation';
import { disableWhilePending } from '../../foundation/ui/sheets/disable-while-pending';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { REPORT_REASONS } from '../rules/report-reasons';
import './report-sheet.css';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { renderChoiceChips } from '../../foundation/ui/choices';

/** Asks for the reason of a report. The sheet closes after `send` has succeeded; after a failure it stays open. */
export function openReportSheet(title: string, explanation: string, send: (reason: string) => Promise<void>): void {
  let reason: string = REPORT_REASONS[0][0];
  const reasons = REPORT_REASONS.map(([id, label]) => [id, T(label)] as const);
  const body = (): Markup => html`<p class="sub">${explanation}</p>${renderChoiceChips(reasons, reason, 'reason')}`;

  async function submit(self: Sheet, button: HTMLButtonElement): Promise<void> {
    try {
      await disableWhilePending(button, send(reason));
      self.close();
    } catch (error) {
      showRequestError(error);
    }
  }

  const sheet = openSheet({
    title,
    cls: 'report-sheet',
    body: body(),
    buttons: [
      { text: T('Отправить жалобу'), cls: 'primary', icon: 'send', onClick: (...press) => void submit(...press) },
    ],
  });
  reconcileHtml(sheet.body, body());
  sheet.body.addEventListener(
    'click',
    delegateClicks({
      reason(chosen) {
        reason = chosen;
        reconcileHtml(sheet.body, body());
      },
    }),
  );
}
