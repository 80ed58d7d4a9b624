import { ui } from '../../foundation/ui';
import { errorText } from './error-text';

/** Says why a request to the app's server failed. */
export function tellFailure(error: unknown, ms?: number): void {
  ui.toast(errorText(error), 'err', ms);
}
