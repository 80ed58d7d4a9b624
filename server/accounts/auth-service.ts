/**
 * Finds the user who has sent a request. Other parts of the server can add fields to the user's record here, and
 * functions that run before an account is erased.
 */
import type { FastifyRequest } from 'fastify';
import { getClientInfo } from '../requests/kit/client-info';
import { HttpError } from '../requests/kit/http-error';
import type { Session, SessionStore } from '../sessions/session-store';
import type { Account, AccountStore } from './account-store';

export interface SignedInClient {
  account: Account;
  session: Session;
}

/** The signed-in user as devices store it. A device replaces its whole record, so all fields are always sent. */
export interface User {
  id: string;
  kind: 'account';
  mail: string;
  role: 'admin' | 'user';
  created: string;
  nick: string;
  avatar: string | null;
  badge: string | null;
  glow: string | null;
}

declare module 'fastify' {
  interface FastifyContextConfig {
    /** Whether devices send this request while the app is closed. Such a request doesn't prolong the session. */
    isSentWhileAppClosed?: boolean;
  }
}

type GetUserFields = (account: Account) => Partial<User>;

export class RequestAuthenticator {
  private readonly userFieldGetters: GetUserFields[] = [];

  constructor(
    private readonly accounts: AccountStore,
    private readonly sessions: SessionStore,
    private readonly admins: readonly string[],
  ) {}

  /** Returns the account and session of a request; null if the user isn't signed in or the token is invalid. */
  findSignedIn(request: FastifyRequest): SignedInClient | null {
    const token = /^Bearer (\S+)$/i.exec(request.headers.authorization ?? '')?.[1];
    if (!token) return null;
    const clientInfo = request.routeOptions.config.isSentWhileAppClosed ? null : getClientInfo(request);
    const session = this.sessions.findByToken(token, clientInfo);
    const account = session && this.accounts.findById(session.account);
    return session && account ? { account, session } : null;
  }

  /**
   * Returns the account and session of a request, and throws if the user isn't signed in. Only this error has the
   * status 401, because a device signs out when it receives one.
   */
  requireSignedIn(request: FastifyRequest): SignedInClient {
    const client = this.findSignedIn(request);
    if (!client) throw new HttpError(401, 'unauthorized', 'Sign in first');
    return client;
  }

  requireAdmin(request: FastifyRequest): SignedInClient {
    const client = this.requireSignedIn(request);
    if (!this.isAdmin(client.account)) throw new HttpError(403, 'forbidden', 'Only an admin may do this');
    return client;
  }

  isAdmin(account: Account | undefined): boolean {
    return account !== undefined && this.admins.includes(account.mail);
  }

  toUser(account: Account): User {
    const { id, mail, created } = account;
    const role = this.isAdmin(account) ? 'admin' : 'user';
    const accountFields = { id, kind: 'account', mail, role, created: new Date(created).toISOString() } as const;
    const emptyProfile = { nick: '', avatar: null, badge: null, glow: null };
    return Object.assign(emptyProfile, ...this.userFieldGetters.map((getFields) => getFields(account)), accountFields);
  }

  /**
   * Adds fields to the user's record. The function should be fast: each device requests the record up to four times a
   * minute.
   */
  addUserFields(getFields: GetUserFields): void {
    this.userFieldGetters.push(getFields);
  }

  /**
   * Calls a function before an account is erased, and awaits it. Use this for large data such as pictures: the function
   * can delete them in small steps, whereas `ON DELETE CASCADE` would delete all at once and block the server.
   */
  onBeforeErase(listener: (account: Account) => Promise<void>): void {
    this.accounts.beforeErasing.push(listener);
  }
}
