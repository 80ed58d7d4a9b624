/** Six-digit codes that are sent by e-mail. They prove that a user has access to the mailbox. */
import { isOlderThan } from '../../src/foundation/time/age';
import { DAY, HOUR, MINUTE, SECOND } from '../../src/foundation/time/durations';
import { type ClientInfo, getClientNetwork } from '../requests/kit/client-info';
import type { StatementCache } from '../database/statement-cache';
import { HttpError } from '../requests/kit/http-error';
import type { IsSignedInAddress } from '../sessions/session-store';
import { createRandomToken, areSecretsEqual, type ServerSecretKey } from '../secrets';
import type { StoredRateLimiters } from '../requests/kit/stored-rate-limiters';
import type { RateLimiter } from '../requests/kit/rate-limiter';
import { getMailboxRateLimitKey } from './address';
import type { EmailKind } from './daily-limit';
import type { EmailContent } from './message';
import type { Mailer } from './mailer';
import { createVerificationCodeEmail, type CodePurpose } from './texts';

const CODE_LIFETIME_MS = 10 * MINUTE;
const RESEND_COOLDOWN_MS = MINUTE;
/** Anybody can request codes for these purposes. The others need a password or a session. */
const PUBLIC_PURPOSES: readonly CodePurpose[] = ['register', 'reset'];
const TOO_MANY_ATTEMPTS = { status: 403, code: 'too_many_attempts' } as const;

/** What a code is for. An address has at most one valid code for each purpose. */
export interface CodeSubject {
  mail: string;
  purpose: CodePurpose;
  /**
   * The account that requested the code; no other account can use it. Missing for codes that anybody can request
   * without a password or session.
   */
  account?: string;
}

interface StoredCode {
  seed: string;
  at: number;
  note: string | null;
}

function getCountKey({ mail, purpose }: CodeSubject): string {
  return `${purpose}:${getMailboxRateLimitKey(mail)}`;
}

/**
 * Sends codes by e-mail and checks them.
 * Anybody can request an e-mail to any address, and guess codes. So the requests and attempts of strangers are counted
 * separately from those of the mailbox's owner, and an e-mail that a stranger requests doesn't invalidate the previous
 * code.
 */
export class EmailVerificationCodes {
  /**
   * Limits the e-mails to a mailbox. Each purpose is counted separately, so that requests for password resets can't use
   * up the e-mails for signing in.
   */
  private readonly perMailbox: RateLimiter;
  private readonly perMailboxAndNetwork: RateLimiter;
  /** Limits the e-mails that only tell the recipient that the address has no account. */
  private readonly noAccountEmails: { perMailbox: RateLimiter; perNetwork: RateLimiter };
  private readonly attemptsPerMailbox: RateLimiter;
  private readonly attemptsPerNetwork: RateLimiter;
  /** The mailboxes to which an e-mail is being sent at the moment, each together with the purpose of its code. */
  private readonly sending = new Set<string>();

  constructor(
    private readonly sql: StatementCache,
    private readonly key: ServerSecretKey,
    private readonly mailer: Mailer,
    storedLimiters: StoredRateLimiters,
    private readonly isSignedInAddress: IsSignedInAddress,
    unlimited: boolean,
  ) {
    const limitUnlessUnlimited = (letters: number) => (unlimited ? Infinity : letters);
    this.attemptsPerMailbox = storedLimiters.createLimiter('tries at a mailbox', 50, HOUR, TOO_MANY_ATTEMPTS);
    this.attemptsPerNetwork = storedLimiters.createLimiter(
      'tries of a network',
      5,
      CODE_LIFETIME_MS,
      TOO_MANY_ATTEMPTS,
    );
    this.perMailbox = storedLimiters.createLimiter('letters to a mailbox', limitUnlessUnlimited(20), DAY / 2);
    this.perMailboxAndNetwork = storedLimiters.createLimiter(
      'letters of a network to a mailbox',
      limitUnlessUnlimited(7),
      DAY / 2,
    );
    this.noAccountEmails = {
      perMailbox: storedLimiters.createLimiter('vain letters to a mailbox', 1, DAY),
      perNetwork: storedLimiters.createLimiter('vain letters of a network', limitUnlessUnlimited(3), DAY),
    };
  }

  /**
   * Returns how many seconds the client must still wait before it can request another code; 0 if it needn't wait. The
   * rate limits aren't considered here.
   */
  getRetryAfter(subject: CodeSubject): number {
    if (this.sending.has(getCountKey(subject))) return RESEND_COOLDOWN_MS / SECOND;
    const row = this.findValid(subject);
    return row ? Math.max(0, Math.ceil((row.at + RESEND_COOLDOWN_MS - Date.now()) / SECOND)) : 0;
  }

  /**
   * Sends an e-mail with a code. If an earlier code is still valid, the same code is sent again. Throws if a limit is
   * reached or the e-mail can't be sent.
   * Pass `noAccountEmail` if the code is for an existing account, such as for a password reset, but no account has this
   * address. This e-mail is then sent instead of the one with the code. A code is stored even so, so that the server's
   * responses don't reveal whether the account exists.
   */
  async send(subject: CodeSubject, { ip, language }: ClientInfo, noAccountEmail?: EmailContent): Promise<void> {
    const retryAfter = this.getRetryAfter(subject);
    if (retryAfter) {
      const sent = this.findValid(subject) !== undefined;
      throw new HttpError(429, 'too_soon', 'A letter went a moment ago', { retryAfter, sent });
    }
    const [mailbox, network] = [getCountKey(subject), getClientNetwork(ip)];
    const clientKey = `${network} ${mailbox}`;
    if (!this.isSignedInAddress(subject.mail, ip)) this.perMailbox.check(mailbox);
    this.perMailboxAndNetwork.check(clientKey);

    const storedCode = this.findValid(subject);
    const seed = storedCode?.seed ?? createRandomToken();
    this.sending.add(mailbox);
    try {
      const kind = PUBLIC_PURPOSES.includes(subject.purpose) ? 'code' : 'ownCode';
      if (noAccountEmail) await this.sendNoAccountEmail(kind, subject.mail, network, noAccountEmail);
      else
        await this.mailer.send(
          kind,
          subject.mail,
          createVerificationCodeEmail(language, subject.purpose, this.computeCode(subject, seed)),
        );
    } finally {
      this.sending.delete(mailbox);
    }
    this.perMailbox.add(mailbox);
    this.perMailboxAndNetwork.add(clientKey);
    this.attemptsPerNetwork.clearKey(clientKey);
    const { mail, purpose } = subject;
    // This UPDATE changes nothing if the code was used while the e-mail was being sent.
    if (storedCode)
      this.sql('UPDATE letter_codes SET at = ? WHERE mail = ? AND purpose = ?').run(Date.now(), mail, purpose);
    else this.sql('REPLACE INTO letter_codes VALUES (?, ?, ?, ?, NULL)').run(mail, purpose, seed, Date.now());
  }

  /**
   * Throws if the code is wrong or has expired, or after too many wrong attempts. A correct code stays valid for the
   * next step. Returns the text that `saveNote` has stored with the code; null if there is none.
   */
  check(subject: CodeSubject, code: string, { ip }: ClientInfo): string | null {
    const row = this.findValid(subject);
    if (!row) throw new HttpError(403, 'expired', 'The code is no longer valid');
    const mailbox = getCountKey(subject);
    const clientKey = `${getClientNetwork(ip)} ${mailbox}`;
    this.attemptsPerNetwork.check(clientKey);
    if (!this.isSignedInAddress(subject.mail, ip)) this.attemptsPerMailbox.check(mailbox);
    if (areSecretsEqual(this.computeCode(subject, row.seed), code.replace(/\D/g, ''))) return row.note;
    this.attemptsPerNetwork.add(clientKey);
    this.attemptsPerMailbox.add(mailbox);
    throw new HttpError(403, 'wrong_code', 'The code is wrong');
  }

  saveNote({ mail, purpose }: CodeSubject, note: string): void {
    this.sql('UPDATE letter_codes SET note = ? WHERE mail = ? AND purpose = ?').run(note, mail, purpose);
  }

  /** Deletes the code. Call this only after the action that needed the code has succeeded. */
  markUsed({ mail, purpose }: CodeSubject): void {
    this.sql('DELETE FROM letter_codes WHERE mail = ? AND purpose = ?').run(mail, purpose);
  }

  deleteExpired(): void {
    const now = Date.now();
    this.sql('DELETE FROM letter_codes WHERE at NOT BETWEEN ? AND ?').run(
      now - CODE_LIFETIME_MS,
      now + CODE_LIFETIME_MS,
    );
  }

  /**
   * Sends an e-mail that tells the owner of a mailbox that the address has no account. A mailbox gets at most one such
   * e-mail a day, because its owner may have nothing to do with this server. If a limit is reached, this method sends
   * nothing but takes just as long, so that the client can't notice the difference.
   */
  private async sendNoAccountEmail(
    kind: EmailKind,
    mail: string,
    network: string,
    content: EmailContent,
  ): Promise<void> {
    const { perMailbox, perNetwork } = this.noAccountEmails;
    const mailbox = getMailboxRateLimitKey(mail);
    if (perMailbox.isLimitReached(mailbox) || perNetwork.isLimitReached(network))
      return this.mailer.simulateSending(kind);
    await this.mailer.send(kind, mail, content);
    perMailbox.add(mailbox);
    perNetwork.add(network);
  }

  private findValid({ mail, purpose }: CodeSubject): StoredCode | undefined {
    const row = this.sql<StoredCode>('SELECT seed, at, note FROM letter_codes WHERE mail = ? AND purpose = ?').get(
      mail,
      purpose,
    );
    return isOlderThan(row?.at, CODE_LIFETIME_MS) ? undefined : row;
  }

  /**
   * Computes the code from its seed and the server's key. The database only contains the seed, so it doesn't reveal
   * codes.
   */
  private computeCode({ mail, purpose, account = '' }: CodeSubject, seed: string): string {
    const signed = Buffer.from(this.key.sign('letter', mail, purpose, account, seed), 'base64url');
    return String(signed.readUIntBE(0, 6) % 1e6).padStart(6, '0');
  }
}
