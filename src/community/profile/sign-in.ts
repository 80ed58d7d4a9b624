import { T } from '../../foundation/i18n';
import { needAccount } from '../kit/need-account';

/** True for a guest, before whom the sign-in has opened. */
export function redirectGuestToSignIn(): boolean {
  return needAccount(T('Профиль в «Ruzer» — для аккаунта'));
}
