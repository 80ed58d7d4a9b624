/** Stores accounts. The server never receives a password, only a key that the device derives from it. */
import { DAY } from '../../src/foundation/time/durations';
import type { Database } from '../database';
import type { StatementCache } from '../database/statement-cache';
import { HttpError } from '../requests/kit/http-error';
import { hashSecret, createRandomToken, areSecretsEqual, type ServerSecretKey } from '../secrets';

/** How many days a deleted account can be restored. */
export const DELETION_GRACE_DAYS = 30;

export interface Account {
  id: string;
  mail: string;
  created: number;
  /** When the account will be erased; null if it hasn't been deleted. */
  deleteAt: number | null;
  /** After how many days without use a session ends. */
  sessionDays: number;
}

/** The values that a device derives from a password, with the salt and the number of rounds that it used. */
export interface PasswordCredentials {
  authKey: string;
  salt: string;
  iter: number;
  /** The key that encrypts the user's data, itself encrypted with a key derived from the password. */
  keyPw: string;
}

const ACCOUNT = 'SELECT id, mail, created, delete_at AS deleteAt, session_days AS sessionDays FROM accounts';

export class AccountStore {
  /** Functions that are called before an account is erased. The account is erased when their promises have resolved. */
  readonly beforeErasing: ((account: Account) => Promise<void>)[] = [];

  constructor(
    private readonly db: Database,
    private readonly sql: StatementCache,
    private readonly key: ServerSecretKey,
  ) {}

  findById(id: string): Account | undefined {
    return this.sql<Account>(`${ACCOUNT} WHERE id = ?`).get(id);
  }

  findByEmailAddress(mail: string): Account | undefined {
    return this.sql<Account>(`${ACCOUNT} WHERE mail = ?`).get(mail);
  }

  create(mail: string, password: PasswordCredentials, dataKey: string): Account {
    this.checkEmailAvailable(mail);
    const id = createRandomToken(12);
    this.sql('INSERT INTO accounts (id, mail, created) VALUES (?, ?, ?)').run(id, mail, Date.now());
    this.setPassword(id, password);
    this.saveDataKey(id, dataKey);
    return this.findById(id) as Account;
  }

  setEmailAddress(id: string, mail: string): void {
    this.checkEmailAvailable(mail);
    this.sql('UPDATE accounts SET mail = ? WHERE id = ?').run(mail, id);
  }

  setSessionDays(id: string, days: number): void {
    this.sql('UPDATE accounts SET session_days = ? WHERE id = ?').run(days, id);
  }

  /**
   * Hashes `authKey` with only one round. One is enough, because the device has already derived `authKey` from the
   * password in many rounds, which makes guessing slow.
   */
  setPassword(id: string, { authKey, salt, iter, keyPw }: PasswordCredentials): void {
    this.sql('REPLACE INTO passwords VALUES (?, ?, ?, ?, ?)').run(id, hashSecret(salt + authKey), salt, iter, keyPw);
  }

  getPassword(id: string): Omit<PasswordCredentials, 'authKey'> & { hash: string } {
    const row = this.sql('SELECT hash, salt, iter, key_pw AS keyPw FROM passwords WHERE account = ?').get(id);
    return row as ReturnType<AccountStore['getPassword']>;
  }

  hasPassword(id: string, authKey: string): boolean {
    const { hash, salt } = this.getPassword(id);
    return areSecretsEqual(hash, hashSecret(salt + authKey));
  }

  /**
   * Returns the key that encrypts the user's data. With end-to-end encryption the server doesn't have it, and null is
   * returned.
   */
  getDataKey(id: string): string | null {
    const row = this.sql<{ sealed: Buffer }>('SELECT sealed FROM data_keys WHERE account = ?').get(id);
    return row ? this.key.decrypt(id, row.sealed) : null;
  }

  saveDataKey(id: string, dataKey: string): void {
    this.sql('REPLACE INTO data_keys VALUES (?, ?)').run(id, this.key.encrypt(id, dataKey));
  }

  /**
   * Call `truncateWriteAheadLog` after the transaction, so that the deleted key can't be read from the database's
   * journal.
   */
  deleteDataKey(id: string): void {
    this.sql('DELETE FROM data_keys WHERE account = ?').run(id);
  }

  /** Marks the account as deleted. Returns when it will be erased. */
  scheduleDeletion(id: string): number {
    const deleteAt = Date.now() + DELETION_GRACE_DAYS * DAY;
    this.sql('UPDATE accounts SET delete_at = ? WHERE id = ?').run(deleteAt, id);
    return deleteAt;
  }

  restore(id: string): void {
    this.sql('UPDATE accounts SET delete_at = NULL WHERE id = ?').run(id);
  }

  /**
   * Erases the deleted accounts that can no longer be restored, with their rows in all tables. Returns whether there
   * were any. In this case the caller must call `truncateWriteAheadLog`.
   */
  async eraseExpired(): Promise<boolean> {
    const due = this.sql<Account>(`${ACCOUNT} WHERE delete_at <= ?`).all(Date.now());
    // The e-mail address is replaced by the account's id, which can't be an address. Nobody can then sign in while the
    // account is being erased, which takes a while.
    const lock = this.sql('UPDATE accounts SET mail = id WHERE id = ? AND delete_at = ?');
    for (const account of due) {
      if (lock.run(account.id, account.deleteAt).changes === 0) continue;
      for (const prepare of this.beforeErasing) await prepare(account);
      if (this.db.open)
        this.sql('DELETE FROM accounts WHERE id = ? AND delete_at = ?').run(account.id, account.deleteAt);
    }
    return due.length > 0;
  }

  private checkEmailAvailable(mail: string): void {
    if (this.findByEmailAddress(mail)) throw new HttpError(409, 'mail_taken', 'This address has an account already');
  }
}
