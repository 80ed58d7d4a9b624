import { getServerErrorText } from './error-text';
import { toast } from '../../foundation/ui/toasts';

export function showRequestError(error: unknown, durationMs?: number): void {
  toast(getServerErrorText(error), 'err', durationMs);
}
