import { server } from '../../account/server';
import { QZ } from '../../foundation/qz';

/**
 * For actions that need an account. Opens the sign-in sheet for a guest and returns true. The caller must then stop the
 * action.
 */
export function openSignInIfGuest(reason: string): boolean {
  if (server.signedIn()) return false;
  QZ.forms?.accountSheet?.({ reason });
  return true;
}
