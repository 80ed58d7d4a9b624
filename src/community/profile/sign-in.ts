import { T } from '../../foundation/i18n';
import { askGuestToSignIn } from '../kit/ask-guest-to-sign-in';

/** Opens the sign-in sheet for a guest and returns true; the caller then stops. */
export function askGuestToSignInForProfile(): boolean {
  return askGuestToSignIn(T('Профиль в «Ruzer» — для аккаунта'));
}
