/** Toasts of fired alerts. Their number is limited, because many rules may fire on a day of falling prices. */
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { $$ } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';

const TOAST_DURATION_MS = 5000;
const MAX_TOASTS = 3;

let alertsInLastToast = 1;

/**
 * Shows a toast. If the maximum number is visible already, the last one is replaced by a toast with the number of
 * further alerts. A click on that toast opens the alert history.
 */
export function showAlertToast(text: string): void {
  const visibleToasts = $$('#toast-root .toast.alert:not(.out)');
  if (visibleToasts.length < MAX_TOASTS) {
    alertsInLastToast = 1;
    toast(text, 'alert', TOAST_DURATION_MS);
    return;
  }
  visibleToasts.at(-1)?.remove();
  alertsInLastToast++;
  toast(
    T('Ещё оповещений: {n}', { n: alertsInLastToast }),
    'alert',
    TOAST_DURATION_MS,
    () => void QZ.forms?.alertsSheet?.('history'),
  );
}
