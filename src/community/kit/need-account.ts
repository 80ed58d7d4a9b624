import { server } from '../../account/server';
import { QZ } from '../../foundation/qz';

/** Anybody reads; all else takes an account. True when there is none: the sign-in has opened, and the caller stops. */
export function needAccount(reason: string): boolean {
  if (server.signedIn()) return false;
  QZ.forms?.accountSheet?.({ reason });
  return true;
}
