/**
 * Opens a session after a user has signed in, registered or reset the password. Also answers a repeated sign-in request
 * with the first response.
 */
import type { FastifyRequest } from 'fastify';
import { getClientInfo } from '../requests/kit/client-info';
import { createFingerprint, RETRY_WINDOW_MS } from '../requests/kit/fingerprint';
import { describeSignIn } from '../email/texts';
import { AsyncCache } from '../async-cache';
import type { AccountServices } from './services';
import type { Account } from './account-store';

interface SignInDetails {
  via: string;
  device: string | null | undefined;
  /**
   * Whether the user has just proved access to the account's mailbox. The device then gets a key and is trusted from
   * now on.
   */
  isMailboxProved?: boolean;
  /** The hash of the key of a device that is already trusted. */
  trustedDeviceKey?: string | null;
}

/**
 * Opens a session and returns what the device stores. Also restores an account that was deleted but not yet erased, and
 * informs the account's owner by e-mail unless the account is new.
 */
export function completeSignIn(
  services: AccountServices,
  request: FastifyRequest,
  account: Account,
  details: SignInDetails,
) {
  const { accounts, sessions, auth, cloudCopies, securityNotices } = services;
  const { id, deleteAt } = account;
  const clientInfo = getClientInfo(request);
  if (deleteAt !== null) accounts.restore(id);
  const newDeviceKey = details.isMailboxProved ? sessions.createDeviceKey(id) : undefined;
  const deviceKey = newDeviceKey?.hash ?? details.trustedDeviceKey ?? null;
  const token = sessions.create(id, { via: details.via, device: details.device ?? '', deviceKey }, clientInfo);
  if (details.via !== 'register') securityNotices.add(account, 'signIn', clientInfo, describeSignIn(clientInfo));
  return {
    token,
    user: auth.toUser(account),
    deviceKey: newDeviceKey?.key,
    keyPw: accounts.getPassword(id).keyPw,
    e2e: accounts.getDataKey(id) === null,
    backup: cloudCopies.findLatest(id),
    ...(deleteAt !== null && { restored: true }),
  };
}

const getToken = (answer: { token?: unknown }): string => String(answer.token ?? '');

/**
 * Returns a function that answers a repeated sign-in request with the first response instead of signing in again. A
 * device repeats its request if it got no response, and must not receive an error because its code was already used.
 * The request's fields (`sent`) must contain a value that is valid only once, such as a code. Otherwise the requests of
 * two devices could count as the same.
 */
export function createSignInDeduplicator({ sessions }: AccountServices) {
  const responses = new AsyncCache<object>(RETRY_WINDOW_MS, 1000, { isCacheable: (answer) => getToken(answer) !== '' });
  return async <Answer extends object>(sent: object, signIn: () => Answer | Promise<Answer>): Promise<Answer> => {
    const getResponse = (maxAge?: number) =>
      responses.get(createFingerprint(sent), async () => signIn(), maxAge) as Promise<Answer>;
    const answer = await getResponse();
    const token = getToken(answer);
    // If the session has ended meanwhile, the sign-in runs again and its used code is refused.
    return !token || sessions.exists(token) ? answer : getResponse(0);
  };
}
