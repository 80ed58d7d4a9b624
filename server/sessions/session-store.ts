/** Who is signed in where. Of a token and of a device's key only the hash is kept. */
import { DAY, MINUTE } from '../../src/foundation/time/durations';
import { type ClientInfo, clientAddressOf } from '../requests/kit/client-info';
import type { Database } from '../database';
import type { StatementCache } from '../database/prepared';
import { hashSecret, createRandomToken } from '../secrets';

/** How exactly a session's last use is known. */
const USE_STEP_MS = 5 * MINUTE;
const MOST_OF_ACCOUNT = 50;

export interface Session {
  id: string;
  account: string;
  device: string;
  /** The hash of the key by which its device is trusted. */
  deviceKey: string | null;
  platform: string;
  version: string;
  ip: string;
  /** How it began: "register", "reset", "code", "device" or "oauth:" and the provider. */
  via: string;
  created: number;
  lastUsed: number;
  /** For how long it may go unused. */
  lifeMs: number;
}

type Use = Pick<Session, 'lastUsed' | 'ip' | 'version'>;

/**
 * Whether somebody asks from where the account of that mailbox is signed in. What strangers elsewhere do to the mailbox
 * must not shut its owner out there.
 */
export type IsSignedInAddress = (mail: string, ip: string) => boolean;

const SESSION = `SELECT s.id, account, device, device_key AS deviceKey, platform, version, ip, via, s.created,
  last_used AS lastUsed, session_days * ${DAY} AS lifeMs FROM sessions s JOIN accounts ON accounts.id = account`;

export class SessionStore {
  readonly onEnded: ((session: Session) => void)[] = [];
  /** Written together now and then: every write waits for the disk, and thousands of devices ask every minute. */
  private readonly uses = new Map<string, Use>();

  constructor(
    private readonly db: Database,
    private readonly sql: StatementCache,
  ) {}

  /** Gives the token. */
  open(account: string, from: Pick<Session, 'device' | 'deviceKey' | 'via'>, caller: ClientInfo): string {
    const token = createRandomToken();
    this.sql(
      `INSERT INTO sessions
       VALUES (@id, @token, @account, @device, @deviceKey, @platform, @version, @ip, @via, @now, @now)`,
    ).run({ ...caller, ...from, id: createRandomToken(12), token: hashSecret(token), account, now: Date.now() });
    for (const oldest of this.of(account).slice(MOST_OF_ACCOUNT)) this.end(oldest);
    return token;
  }

  /** The living session of a token; asking counts as using it. */
  findByToken(token: string, { ip, version }: ClientInfo): Session | undefined {
    const now = Date.now();
    const session = this.sql<Session>(`${SESSION} WHERE token = ?`).get(hashSecret(token));
    if (!session) return undefined;
    const last = this.uses.get(session.id) ?? session;
    if (now - last.lastUsed >= session.lifeMs) return undefined;
    if (now - last.lastUsed > USE_STEP_MS || ip !== last.ip) {
      this.uses.set(session.id, { lastUsed: now, ip, version: version || session.version });
    }
    return session;
  }

  isOpen(token: string): boolean {
    return this.sql('SELECT 1 FROM sessions WHERE token = ?').get(hashSecret(token)) !== undefined;
  }

  /** The one used last stands first. */
  of(account: string): Session[] {
    return this.sql<Session>(`${SESSION} WHERE account = ? ORDER BY s.rowid DESC`)
      .all(account)
      .map((session) => ({ ...session, ...this.uses.get(session.id) }))
      .toSorted((a, b) => b.lastUsed - a.lastUsed);
  }

  hasSessionFrom(account: string | undefined, ip: string): boolean {
    return (
      account !== undefined && this.of(account).some((session) => clientAddressOf(session.ip) === clientAddressOf(ip))
    );
  }

  /** Its device stays trusted. */
  signOut(session: Session): void {
    this.sql('DELETE FROM sessions WHERE id = ?').run(session.id);
    for (const tell of this.onEnded) tell(session);
  }

  /** Its device needs a letter again, unless it is still signed in by another session. */
  end(session: Session): void {
    this.signOut(session);
    if (this.of(session.account).some(({ deviceKey }) => deviceKey === session.deviceKey)) return;
    this.sql('DELETE FROM device_keys WHERE hash = ?').run(session.deviceKey);
  }

  /** Also forgets the devices that had signed out by themselves. Answers how many sessions ended. */
  endAll(account: string, spared: { session?: string; deviceKey?: string | null } = {}): number {
    const ended = this.of(account).filter(({ id }) => id !== spared.session);
    this.db.transaction(() => {
      for (const session of ended) this.signOut(session);
      this.sql('DELETE FROM device_keys WHERE account = ? AND hash IS NOT ?').run(account, spared.deviceKey ?? null);
    })();
    return ended.length;
  }

  /** Ends the sessions that nobody used for as long as their account allows, and gives them. */
  endUnused(): Session[] {
    return this.db.transaction(() => {
      this.writeUses();
      const unused = this.sql<Session>(`${SESSION} WHERE lastUsed + lifeMs <= ?`).all(Date.now());
      for (const session of unused) this.end(session);
      return unused;
    })();
  }

  /** The same for one account. Answers how many ended. */
  endUnusedOfAccount(account: string): number {
    const unused = this.of(account).filter(({ lastUsed, lifeMs }) => lastUsed + lifeMs <= Date.now());
    this.db.transaction(() => unused.forEach((session) => this.end(session)))();
    return unused.length;
  }

  /** A key with which this device needs no letter next time. */
  createDeviceKey(account: string): { key: string; hash: string } {
    const key = createRandomToken();
    this.sql('INSERT INTO device_keys VALUES (?, ?)').run(hashSecret(key), account);
    return { key, hash: hashSecret(key) };
  }

  /** The key's hash, when the account trusts it. */
  findTrustedDeviceKey(account: string | undefined, key: string | null | undefined): string | null {
    if (!account || !key) return null;
    const hash = hashSecret(key);
    return this.sql('SELECT 1 FROM device_keys WHERE hash = ? AND account = ?').get(hash, account) ? hash : null;
  }

  private writeUses(): void {
    const write = this.sql('UPDATE sessions SET last_used = @lastUsed, ip = @ip, version = @version WHERE id = @id');
    for (const [id, use] of this.uses) write.run({ ...use, id });
    this.uses.clear();
  }
}
