/** The last step of every way in. */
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
  /** The device has just proved that the account's mailbox is its person's, and gets a key. */
  proved?: boolean;
  /** The hash of the key that it came with. */
  known?: string | null;
}

/** Opens a session and gives what the device keeps. An account that waited to be erased is brought back. */
export function completeSignIn(office: AccountServices, request: FastifyRequest, account: Account, way: Way) {
  const { accounts, sessions, people, copies, ownerLetters } = office;
  const { id, deleteAt } = account;
  const caller = getClientInfo(request);
  if (deleteAt !== null) accounts.restore(id);
  const fresh = way.proved ? sessions.createDeviceKey(id) : undefined;
  const deviceKey = fresh?.hash ?? way.known ?? null;
  const token = sessions.open(id, { via: way.via, device: way.device ?? '', deviceKey }, caller);
  if (way.via !== 'register') ownerLetters.tell(account, 'signIn', caller, describeSignIn(caller));
  return {
    token,
    user: people.user(account),
    deviceKey: fresh?.key,
    keyPw: accounts.password(id).keyPw,
    e2e: accounts.dataKey(id) === null,
    backup: copies.latest(id),
    ...(deleteAt !== null && { restored: true }),
  };
}

const tokenOf = (answer: { token?: unknown }): string => String(answer.token ?? '');

/**
 * A device that got no answer in time sends the same again, and must not hear that its code is used up or its address
 * taken. `sent` holds something that works only once, so nobody else's request is like it.
 */
export function createIdempotentSignIn({ sessions }: AccountServices) {
  const answered = new AsyncCache<object>(RETRY_WINDOW_MS, 1000, { good: (answer) => tokenOf(answer) !== '' });
  return async <Answer extends object>(sent: object, enter: () => Answer | Promise<Answer>): Promise<Answer> => {
    const ask = (maxAge?: number) => answered.get(fingerprintOf(sent), async () => enter(), maxAge) as Promise<Answer>;
    const answer = await ask();
    const token = tokenOf(answer);
    // A session that was ended since is no way in.
    return !token || sessions.isOpen(token) ? answer : ask(0);
  };
}
