/** Toasts of fired alerts. Their number is limited, because many rules may fire on a day of falling prices. */
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { $$ } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';

const SHOWN_MS = 5000;
const MOST = 3;

/** For how many alerts the last toast stands. */
let counted = 1;

/**
 * Shows a toast. When the maximum is visible already, the last one is replaced by a toast with the number of further
 * alerts, which opens the alert history.
 */
export function showAlertToast(text: string): void {
  const visibleToasts = $$('#toast-root .toast.alert:not(.out)');
  if (visibleToasts.length < MOST) {
    counted = 1;
    toast(text, 'alert', SHOWN_MS);
    return;
  }
  visibleToasts.at(-1)?.remove();
  counted++;
  toast(T('Ещё оповещений: {n}', { n: counted }), 'alert', SHOWN_MS, () => void QZ.forms?.alertsSheet?.('history'));
}
