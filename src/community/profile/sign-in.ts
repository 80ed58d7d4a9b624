import { T } from '../../foundation/i18n';
import { openSignInIfGuest } from '../kit/open-sign-in-if-guest';

/** Opens the sign-in sheet for a guest and returns true. The caller must then stop the action. */
export function openProfileSignInIfGuest(): boolean {
  return openSignInIfGuest(T('Профиль в «Ruzer» — для аккаунта'));
}
