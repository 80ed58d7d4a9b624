/** Stores sessions and trusted devices. Their tokens and keys are only stored as hashes. */
import { DAY, MINUTE } from '../../src/foundation/time/durations';
import { type ClientInfo, getClientNetwork } from '../requests/kit/client-info';
import type { Database } from '../database';
import type { StatementCache } from '../database/statement-cache';
import { hashSecret, createRandomToken } from '../secrets';

/** The time of a session's last use is updated at most this often, unless the client's IP address has changed. */
const LAST_USE_PRECISION_MS = 5 * MINUTE;
const MAX_SESSIONS_PER_ACCOUNT = 50;

export interface Session {
  id: string;
  account: string;
  device: string;
  /** The hash of the key with which the device is trusted; null if the device isn't trusted. */
  deviceKey: string | null;
  platform: string;
  version: string;
  ip: string;
  /** How the user signed in: "register", "reset", "code", "device", or "oauth:" with the provider's name. */
  via: string;
  created: number;
  lastUsed: number;
  /** After how many milliseconds without use the session ends. */
  lifeMs: number;
}

type SessionUse = Pick<Session, 'lastUsed' | 'ip' | 'version'>;

/**
 * Whether the account with this e-mail address has a session from the network of this IP address. Limits that strangers
 * have used up don't apply to requests from that network.
 */
export type IsSignedInAddress = (mail: string, ip: string) => boolean;

const SESSION = `SELECT s.id, account, device, device_key AS deviceKey, platform, version, ip, via, s.created,
  last_used AS lastUsed, session_days * ${DAY} AS lifeMs FROM sessions s JOIN accounts ON accounts.id = account`;

export class SessionStore {
  readonly onEnded: ((session: Session) => void)[] = [];
  /**
   * The latest uses of sessions. They are written together from time to time, because each write waits for the disk and
   * thousands of devices send requests every minute.
   */
  private readonly recentUses = new Map<string, SessionUse>();

  constructor(
    private readonly db: Database,
    private readonly sql: StatementCache,
  ) {}

  /**
   * Opens a session and returns its token. If the account then has too many sessions, the one that was unused for
   * longest ends.
   */
  create(account: string, details: Pick<Session, 'device' | 'deviceKey' | 'via'>, clientInfo: ClientInfo): string {
    const token = createRandomToken();
    this.sql(
      `INSERT INTO sessions
       VALUES (@id, @token, @account, @device, @deviceKey, @platform, @version, @ip, @via, @now, @now)`,
    ).run({ ...clientInfo, ...details, id: createRandomToken(12), token: hashSecret(token), account, now: Date.now() });
    for (const oldest of this.listByAccount(account).slice(MAX_SESSIONS_PER_ACCOUNT)) this.end(oldest);
    return token;
  }

  /**
   * Returns the session of a token, and records that it was used by `client`. If `client` is null, the request doesn't
   * count as a use. Returns undefined if the session has ended or was unused for too long.
   */
  findByToken(token: string, client: ClientInfo | null): Session | undefined {
    const now = Date.now();
    const session = this.sql<Session>(`${SESSION} WHERE token = ?`).get(hashSecret(token));
    if (!session) return undefined;
    const last = this.recentUses.get(session.id) ?? session;
    if (now - last.lastUsed >= session.lifeMs) return undefined;
    if (client && (now - last.lastUsed > LAST_USE_PRECISION_MS || client.ip !== last.ip)) {
      this.recentUses.set(session.id, { lastUsed: now, ip: client.ip, version: client.version || session.version });
    }
    return session;
  }

  exists(token: string): boolean {
    return this.sql('SELECT 1 FROM sessions WHERE token = ?').get(hashSecret(token)) !== undefined;
  }

  /** Returns all sessions of an account, the most recently used first. */
  listByAccount(account: string): Session[] {
    return this.sql<Session>(`${SESSION} WHERE account = ? ORDER BY s.rowid DESC`)
      .all(account)
      .map((session) => ({ ...session, ...this.recentUses.get(session.id) }))
      .toSorted((a, b) => b.lastUsed - a.lastUsed);
  }

  hasSessionFrom(account: string | undefined, ip: string): boolean {
    return (
      account !== undefined &&
      this.listByAccount(account).some((session) => getClientNetwork(session.ip) === getClientNetwork(ip))
    );
  }

  /** Ends a session. If the device is trusted, it stays trusted and needs no code at the next sign-in. */
  signOut(session: Session): void {
    this.sql('DELETE FROM sessions WHERE id = ?').run(session.id);
    for (const listener of this.onEnded) listener(session);
  }

  /** Ends a session. The device is no longer trusted, unless it has another session. */
  end(session: Session): void {
    this.signOut(session);
    if (this.listByAccount(session.account).some(({ deviceKey }) => deviceKey === session.deviceKey)) return;
    this.sql('DELETE FROM device_keys WHERE hash = ?').run(session.deviceKey);
  }

  /**
   * Ends all sessions except `keep.session`. The account then trusts no device except the one with `keep.deviceKey`.
   * Returns how many sessions ended.
   */
  endAll(account: string, keep: { session?: string; deviceKey?: string | null } = {}): number {
    const ended = this.listByAccount(account).filter(({ id }) => id !== keep.session);
    this.db.transaction(() => {
      for (const session of ended) this.signOut(session);
      this.sql('DELETE FROM device_keys WHERE account = ? AND hash IS NOT ?').run(account, keep.deviceKey ?? null);
    })();
    return ended.length;
  }

  /** Ends and returns the sessions that were unused for longer than their account allows. */
  endUnused(): Session[] {
    return this.db.transaction(() => {
      this.saveUses();
      const unused = this.sql<Session>(`${SESSION} WHERE lastUsed + lifeMs <= ?`).all(Date.now());
      for (const session of unused) this.end(session);
      return unused;
    })();
  }

  /** Ends the sessions of one account that were unused for longer than the account allows. Returns how many ended. */
  endUnusedOfAccount(account: string): number {
    const unused = this.listByAccount(account).filter(({ lastUsed, lifeMs }) => lastUsed + lifeMs <= Date.now());
    this.db.transaction(() => unused.forEach((session) => this.end(session)))();
    return unused.length;
  }

  /** Creates a key with which the device is trusted and needs no code at the next sign-in. */
  createDeviceKey(account: string): { key: string; hash: string } {
    const key = createRandomToken();
    this.sql('INSERT INTO device_keys VALUES (?, ?)').run(hashSecret(key), account);
    return { key, hash: hashSecret(key) };
  }

  /** Returns the hash of a device's key if the account trusts it, otherwise null. */
  findTrustedDeviceKey(account: string | undefined, key: string | null | undefined): string | null {
    if (!account || !key) return null;
    const hash = hashSecret(key);
    return this.sql('SELECT 1 FROM device_keys WHERE hash = ? AND account = ?').get(hash, account) ? hash : null;
  }

  private saveUses(): void {
    const write = this.sql('UPDATE sessions SET last_used = @lastUsed, ip = @ip, version = @version WHERE id = @id');
    for (const [id, use] of this.recentUses) write.run({ ...use, id });
    this.recentUses.clear();
  }
}
