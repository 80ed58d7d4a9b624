import { errorText } from './error-text';
import { toast } from '../../foundation/ui/toasts';

export function showRequestError(error: unknown, durationMs?: number): void {
  toast(errorText(error), 'err', durationMs);
}
