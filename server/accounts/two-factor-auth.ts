/**
 * Two-factor authentication with time-based codes from an authenticator app. Recovery codes replace them when the phone
 * is lost.
 */
import { randomInt } from 'node:crypto';
import { Secret, TOTP } from 'otpauth';
import { HOUR, MINUTE } from '../../src/foundation/time/durations';
import type { Database } from '../database';
import type { StatementCache } from '../database/statement-cache';
import { AsyncCache } from '../async-cache';
import { HttpError } from '../requests/kit/http-error';
import { createFingerprint } from '../requests/kit/fingerprint';
import type { ServerSecretKey } from '../secrets';
import type { StoredRateLimiters } from '../requests/kit/stored-rate-limiters';
import type { RateLimiter } from '../requests/kit/rate-limiter';
import type { Account } from './account-store';

const SETUP_MS = 30 * MINUTE;
const RECOVERY_CODES = 10;
/** The characters of recovery codes. Those that look alike are left out. */
const ALPHABET = 'abcdefghjkmnpqrstuvwxyz23456789';
/** How many bytes the app's QR code can hold. The e-mail address in the set-up link is shortened to fit. */
const MAX_URI_BYTES = 213;

interface StoredAuthenticator {
  sealed: Buffer;
  begun: number;
  /** When two-factor authentication was turned on; null until the first code has confirmed the set-up. */
  since: number | null;
  /** The time step of the last used code, counted in steps of 30 seconds since 1970; 0 if none was used yet. */
  step: number;
}

/**
 * Marks a code as used. Checking a code doesn't do that, so that it stays valid if a later step of the sign-in fails.
 */
export type MarkCodeUsed = () => void;

/**
 * Returns the 30-second step to which a code belongs; null if the code is wrong or isn't from the current or a
 * neighbouring step.
 */
export function findTotpTimeStep(secret: string, code: string, timestamp = Date.now()): number | null {
  if (!/^\d{6}$/.test(code)) return null;
  const totp = new TOTP({ secret: Secret.fromBase32(secret) });
  const stepOffset = totp.validate({ token: code, timestamp, window: 1 });
  return stepOffset === null ? null : totp.counter({ timestamp }) + stepOffset;
}

function createSetupUri(mail: string, secret: string): string {
  const shortenedMail = [...mail];
  const createUri = () =>
    `otpauth://totp/Jovimar:${encodeURIComponent(shortenedMail.join(''))}?secret=${secret}&issuer=Jovimar`;
  while (createUri().length > MAX_URI_BYTES) shortenedMail.pop();
  return createUri();
}

function createRecoveryCode(): string {
  const characters = Array.from({ length: 8 }, () => ALPHABET[randomInt(ALPHABET.length)]).join('');
  return `${characters.slice(0, 4)}-${characters.slice(4)}`;
}

function normalizeCode(typedCode: string): string {
  return typedCode.toLowerCase().replace(/[^a-z\d]/g, '');
}

export class TwoFactorAuth {
  private readonly failedAttempts: RateLimiter;
  private readonly recentSetups = new AsyncCache<string[]>(MINUTE, 1000);

  constructor(
    private readonly db: Database,
    private readonly sql: StatementCache,
    private readonly key: ServerSecretKey,
    storedLimiters: StoredRateLimiters,
  ) {
    this.failedAttempts = storedLimiters.createLimiter("an authenticator's codes", 10, HOUR);
  }

  isOn(id: string): boolean {
    return this.findRow(id)?.since != null;
  }

  getState(id: string): { on: boolean; since?: string; recoveryLeft: number } {
    const since = this.findRow(id)?.since;
    if (since == null) return { on: false, recoveryLeft: 0 };
    const recoveryLeft = this.sql('SELECT 1 FROM recovery_codes WHERE account = ?').all(id).length;
    return { on: true, since: new Date(since).toISOString(), recoveryLeft };
  }

  startSetup({ id, mail }: Account): { secret: string; uri: string } {
    this.checkIsOff(id);
    const secret = new Secret({ size: 20 }).base32;
    this.sql('REPLACE INTO authenticators VALUES (?, ?, ?, NULL, 0)').run(id, this.key.encrypt(id, secret), Date.now());
    return { secret, uri: createSetupUri(mail, secret) };
  }

  /**
   * Turns on two-factor authentication and returns the recovery codes, which are shown only once. If the device got no
   * response and repeats the request within a minute, it receives the same codes again.
   */
  turnOn(id: string, typedCode: string): Promise<string[]> {
    const setup = createFingerprint(id, this.findRow(id)?.begun, typedCode);
    return this.recentSetups.get(setup, async () => this.db.transaction(() => this.confirmSetup(id, typedCode))());
  }

  private confirmSetup(id: string, typedCode: string): string[] {
    this.checkIsOff(id);
    const row = this.findRow(id);
    if (!row || Date.now() - row.begun > SETUP_MS) throw new HttpError(409, 'totp_setup', 'Begin the set-up again');
    this.checkCode(id, typedCode)();
    const codes = Array.from({ length: RECOVERY_CODES }, createRecoveryCode);
    for (const code of codes)
      this.sql('REPLACE INTO recovery_codes VALUES (?, ?)').run(id, this.hashRecoveryCode(id, code));
    this.sql('UPDATE authenticators SET since = ? WHERE account = ?').run(Date.now(), id);
    return codes;
  }

  turnOff(id: string, typedCode: string): void {
    if (this.isOn(id)) this.checkCode(id, typedCode);
    this.sql('DELETE FROM authenticators WHERE account = ?').run(id);
  }

  /**
   * Checks the code of the second factor, for example at a sign-in, and throws if the code is wrong. Returns a function
   * that marks the code as used. Returns null if two-factor authentication is on but no code was sent.
   */
  checkSecondFactor(id: string, typedCode: string | null | undefined): MarkCodeUsed | null {
    if (!this.isOn(id)) return () => {};
    return typedCode ? this.checkCode(id, typedCode) : null;
  }

  private checkCode(id: string, typedCode: string): MarkCodeUsed {
    this.failedAttempts.check(id);
    const markUsed = this.checkTotp(id, typedCode) ?? this.checkRecoveryCode(id, typedCode);
    if (markUsed) return markUsed;
    this.failedAttempts.add(id);
    throw new HttpError(403, 'totp_wrong', "The authenticator's code is wrong");
  }

  private checkTotp(id: string, typedCode: string): MarkCodeUsed | null {
    const row = this.findRow(id);
    const step = row ? findTotpTimeStep(this.key.decrypt(id, row.sealed), normalizeCode(typedCode)) : null;
    if (!row || step === null) return null;
    if (step <= row.step) throw new HttpError(403, 'totp_used', 'This code was used already');
    return () => this.sql('UPDATE authenticators SET step = ? WHERE account = ?').run(step, id);
  }

  private checkRecoveryCode(id: string, typedCode: string): MarkCodeUsed | null {
    const hash = this.hashRecoveryCode(id, typedCode);
    if (!this.sql('SELECT 1 FROM recovery_codes WHERE account = ? AND hash = ?').get(id, hash)) return null;
    return () => this.sql('DELETE FROM recovery_codes WHERE account = ? AND hash = ?').run(id, hash);
  }

  private hashRecoveryCode(id: string, code: string): string {
    return this.key.sign('recovery', id, normalizeCode(code));
  }

  private findRow(id: string): StoredAuthenticator | undefined {
    return this.sql<StoredAuthenticator>('SELECT sealed, begun, since, step FROM authenticators WHERE account = ?').get(
      id,
    );
  }

  private checkIsOff(id: string): void {
    if (this.isOn(id)) throw new HttpError(409, 'totp_on', 'The authenticator is on already');
  }
}
