/** All that another room needs of the accounts: who asks, what the device knows of them, and when they are gone. */
import type { FastifyRequest } from 'fastify';
import { getClientInfo } from '../requests/kit/client-info';
import { HttpError } from '../requests/kit/http-error';
import type { Session, SessionStore } from '../sessions/session-store';
import type { Account, AccountStore } from './account-store';

export interface SignedInClient {
  account: Account;
  session: Session;
}

/** A device replaces its record of the user by this one, so it is always sent whole. */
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

type UserFields = (account: Account) => Partial<User>;

export class AuthService {
  private readonly userFields: UserFields[] = [];

  constructor(
    private readonly accounts: AccountStore,
    private readonly sessions: SessionStore,
    private readonly admins: readonly string[],
  ) {}

  /** For a path that is open to all: a dead token is nobody. */
  findSignedIn(request: FastifyRequest): SignedInClient | null {
    const token = /^Bearer (\S+)$/i.exec(request.headers.authorization ?? '')?.[1];
    const session = token ? this.sessions.findByToken(token, getClientInfo(request)) : undefined;
    const account = session && this.accounts.byId(session.account);
    return session && account ? { account, session } : null;
  }

  /** Refuses everybody else. A device signs out on this refusal, so nothing else answers 401. */
  signedIn(request: FastifyRequest): SignedInClient {
    const visitor = this.findSignedIn(request);
    if (!visitor) throw new HttpError(401, 'unauthorized', 'Sign in first');
    return visitor;
  }

  admin(request: FastifyRequest): SignedInClient {
    const visitor = this.signedIn(request);
    if (!this.isAdmin(visitor.account)) throw new HttpError(403, 'forbidden', 'Only an admin may do this');
    return visitor;
  }

  isAdmin(account: Account | undefined): boolean {
    return account !== undefined && this.admins.includes(account.mail);
  }

  user(account: Account): User {
    const { id, mail, created } = account;
    const role = this.isAdmin(account) ? 'admin' : 'user';
    const own = { id, kind: 'account', mail, role, created: new Date(created).toISOString() } as const;
    const look = { nick: '', avatar: null, badge: null, glow: null };
    return Object.assign(look, ...this.userFields.map((fields) => fields(account)), own);
  }

  /** Asked for every `user` that is sent, which is four times a minute for each device. */
  addUserFields(fields: UserFields): void {
    this.userFields.push(fields);
  }

  /** For what `ON DELETE CASCADE` would do too slowly, as files. Awaited just before the account's rows go. */
  onBeforeErase(listener: (account: Account) => Promise<void>): void {
    this.accounts.beforeErasing.push(listener);
  }
}
