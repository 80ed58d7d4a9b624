/** The toasts of what has fired. A day on which everything falls must not cover the screen. */
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { $$ } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';

const SHOWN_MS = 5000;
const MOST = 3;

/** How many the last toast stands for. */
let counted = 1;

/** Three at most: from then on the last one counts those that it stands for, and opens the history. */
export function showAlertToast(text: string): void {
  const shown = $$('#toast-root .toast.alert:not(.out)');
  if (shown.length < MOST) {
    counted = 1;
    toast(text, 'alert', SHOWN_MS);
    return;
  }
  shown.at(-1)?.remove();
  counted++;
  toast(T('Ещё оповещений: {n}', { n: counted }), 'alert', SHOWN_MS, () => void QZ.forms?.alertsSheet?.('history'));
}
