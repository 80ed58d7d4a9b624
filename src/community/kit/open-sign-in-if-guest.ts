import { server } from '../../account/server';
import { openAccountPageOrSignIn } from '../../account/sheets/sign-in';

/**
 * If the user isn't signed in, opens the sign-in sheet and returns true. The caller must then stop the action that
 * needs an account.
 */
export function openSignInIfGuest(reason: string): boolean {
  if (server.signedIn()) return false;
  openAccountPageOrSignIn({ reason });
  return true;
}
