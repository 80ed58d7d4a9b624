import { server } from '../../account/server';
import { QZ } from '../../foundation/qz';

/**
 * If the user isn't signed in, opens the sign-in sheet and returns true. The caller must then stop the action that
 * needs an account.
 */
export function openSignInIfGuest(reason: string): boolean {
  if (server.signedIn()) return false;
  QZ.forms?.accountSheet?.({ reason });
  return true;
}
