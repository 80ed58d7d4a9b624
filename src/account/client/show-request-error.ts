import { errorText } from './error-text';
import { toast } from '../../foundation/ui/toasts';

/** Shows a message that explains why a request to the app's server failed. */
export function showRequestError(error: unknown, durationMs?: number): void {
  toast(errorText(error), 'err', durationMs);
}
