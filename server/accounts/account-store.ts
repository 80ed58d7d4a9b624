/** The accounts as they are stored. No password ever arrives: a device sends a key that it derived from one. */
import { DAY } from '../../src/foundation/time/durations';
import type { Database } from '../database';
import type { StatementCache } from '../database/prepared';
import { HttpError } from '../requests/kit/http-error';
import { hashSecret, createRandomToken, same, type ServerKey } from '../secrets';

/** How long a deleted account can be brought back. */
export const DELETION_GRACE_DAYS = 30;

export interface Account {
  id: string;
  mail: string;
  created: number;
  /** Set while it waits to be erased. */
  deleteAt: number | null;
  /** Days after which an unused session ends. */
  sessionDays: number;
}

/** What a device makes of a password. */
export interface PasswordCredentials {
  authKey: string;
  salt: string;
  iter: number;
  /** The data key, wrapped by the password. */
  keyPw: string;
}

const ACCOUNT = 'SELECT id, mail, created, delete_at AS deleteAt, session_days AS sessionDays FROM accounts';

export class AccountStore {
  /** Each is awaited while the account's rows still stand. */
  readonly beforeErasing: ((account: Account) => Promise<void>)[] = [];

  constructor(
    private readonly db: Database,
    private readonly sql: StatementCache,
    private readonly key: ServerKey,
  ) {}

  byId(id: string): Account | undefined {
    return this.sql<Account>(`${ACCOUNT} WHERE id = ?`).get(id);
  }

  byEmailAddress(mail: string): Account | undefined {
    return this.sql<Account>(`${ACCOUNT} WHERE mail = ?`).get(mail);
  }

  create(mail: string, password: PasswordCredentials, dataKey: string): Account {
    this.refuseTaken(mail);
    const id = createRandomToken(12);
    this.sql('INSERT INTO accounts (id, mail, created) VALUES (?, ?, ?)').run(id, mail, Date.now());
    this.setPassword(id, password);
    this.saveDataKey(id, dataKey);
    return this.byId(id) as Account;
  }

  setMail(id: string, mail: string): void {
    this.refuseTaken(mail);
    this.sql('UPDATE accounts SET mail = ? WHERE id = ?').run(mail, id);
  }

  setSessionDays(id: string, days: number): void {
    this.sql('UPDATE accounts SET session_days = ? WHERE id = ?').run(days, id);
  }

  /** The device's many rounds have made guessing slow already, so one salted hash is enough. */
  setPassword(id: string, { authKey, salt, iter, keyPw }: PasswordCredentials): void {
    this.sql('REPLACE INTO passwords VALUES (?, ?, ?, ?, ?)').run(id, hashSecret(salt + authKey), salt, iter, keyPw);
  }

  password(id: string): Omit<PasswordCredentials, 'authKey'> & { hash: string } {
    const row = this.sql('SELECT hash, salt, iter, key_pw AS keyPw FROM passwords WHERE account = ?').get(id);
    return row as ReturnType<AccountStore['password']>;
  }

  hasPassword(id: string, authKey: string): boolean {
    const { hash, salt } = this.password(id);
    return same(hash, hashSecret(salt + authKey));
  }

  /** Null in end-to-end mode, which is nothing but the server not having it. */
  dataKey(id: string): string | null {
    const row = this.sql<{ sealed: Buffer }>('SELECT sealed FROM data_keys WHERE account = ?').get(id);
    return row ? this.key.open(id, row.sealed) : null;
  }

  saveDataKey(id: string, dataKey: string): void {
    this.sql('REPLACE INTO data_keys VALUES (?, ?)').run(id, this.key.seal(id, dataKey));
  }

  /** Follow it with `leaveNoTrace`, once the transaction has ended. */
  deleteDataKey(id: string): void {
    this.sql('DELETE FROM data_keys WHERE account = ?').run(id);
  }

  /** Answers when it will be erased. */
  scheduleDeletion(id: string): number {
    const deleteAt = Date.now() + DELETION_GRACE_DAYS * DAY;
    this.sql('UPDATE accounts SET delete_at = ? WHERE id = ?').run(deleteAt, id);
    return deleteAt;
  }

  restore(id: string): void {
    this.sql('UPDATE accounts SET delete_at = NULL WHERE id = ?').run(id);
  }

  /** Every table that names an account loses its rows with it. Answers whether there were any; then follow it like that. */
  async eraseExpired(): Promise<boolean> {
    const due = this.sql<Account>(`${ACCOUNT} WHERE delete_at <= ?`).all(Date.now());
    // It takes a while, and nobody may come back to half an account. An id is no address.
    const lock = this.sql('UPDATE accounts SET mail = id WHERE id = ? AND delete_at = ?');
    for (const account of due) {
      if (lock.run(account.id, account.deleteAt).changes === 0) continue;
      for (const prepare of this.beforeErasing) await prepare(account);
      if (this.db.open)
        this.sql('DELETE FROM accounts WHERE id = ? AND delete_at = ?').run(account.id, account.deleteAt);
    }
    return due.length > 0;
  }

  private refuseTaken(mail: string): void {
    if (this.byEmailAddress(mail)) throw new HttpError(409, 'mail_taken', 'This address has an account already');
  }
}
