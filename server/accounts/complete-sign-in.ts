/** Completes a sign-in, whichever method was used. */
import type { FastifyRequest } from 'fastify';
import { getClientInfo } from '../requests/kit/client-info';
import { fingerprintOf, RETRY_WINDOW_MS } from '../requests/kit/fingerprint';
import { describeSignIn } from '../email/texts';
import { AsyncCache } from '../async-cache';
import type { AccountServices } from './services';
import type { Account } from './account-store';

interface Way {
  via: string;
  device: string | null | undefined;
  /**
   * Whether the user has just proved access to the account's mailbox. The device then gets a key and is trusted from
   * now on.
   */
  proved?: boolean;
  /** The hash of the key of a device that is already trusted. */
  known?: string | null;
}

/** Opens a session and returns what the device stores. An account that was deleted but not yet erased is restored. */
export function completeSignIn(services: AccountServices, request: FastifyRequest, account: Account, details: Way) {
  const { accounts, sessions, people: auth, copies: cloudCopies, ownerLetters: securityNotices } = services;
  const { id, deleteAt } = account;
  const clientInfo = getClientInfo(request);
  if (deleteAt !== null) accounts.restore(id);
  const newDeviceKey = details.proved ? sessions.createDeviceKey(id) : undefined;
  const deviceKey = newDeviceKey?.hash ?? details.known ?? null;
  const token = sessions.open(id, { via: details.via, device: details.device ?? '', deviceKey }, clientInfo);
  if (details.via !== 'register') securityNotices.tell(account, 'signIn', clientInfo, describeSignIn(clientInfo));
  return {
    token,
    user: auth.user(account),
    deviceKey: newDeviceKey?.key,
    keyPw: accounts.password(id).keyPw,
    e2e: accounts.dataKey(id) === null,
    backup: cloudCopies.latest(id),
    ...(deleteAt !== null && { restored: true }),
  };
}

const tokenOf = (answer: { token?: unknown }): string => String(answer.token ?? '');

/**
 * Returns a function that runs a sign-in only once for the same request. A device that got no response repeats its
 * request, and must not receive an error because its code was already used.
 * `sent` contains a value that is valid only once, so the requests of other users always differ.
 */
export function createIdempotentSignIn({ sessions }: AccountServices) {
  const responses = new AsyncCache<object>(RETRY_WINDOW_MS, 1000, { good: (answer) => tokenOf(answer) !== '' });
  return async <Answer extends object>(sent: object, signIn: () => Answer | Promise<Answer>): Promise<Answer> => {
    const getResponse = (maxAge?: number) =>
      responses.get(fingerprintOf(sent), async () => signIn(), maxAge) as Promise<Answer>;
    const answer = await getResponse();
    const token = tokenOf(answer);
    // If the session has ended meanwhile, the sign-in runs again and its used code is refused.
    return !token || sessions.isOpen(token) ? answer : getResponse(0);
  };
}
