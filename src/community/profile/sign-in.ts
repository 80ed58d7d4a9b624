import { T } from '../../foundation/i18n';
import { needAccount } from '../kit/need-account';

/** Opens the sign-in sheet for a guest and returns true; the caller then stops. */
export function redirectGuestToSignIn(): boolean {
  return needAccount(T('Профиль в «Ruzer» — для аккаунта'));
}
