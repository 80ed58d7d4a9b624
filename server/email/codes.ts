/** Six digits by letter, which prove that somebody reads a mailbox. */
import { isOlderThan } from '../../src/foundation/time/age';
import { DAY, HOUR, MINUTE, SECOND } from '../../src/foundation/time/durations';
import { type ClientInfo, clientAddressOf } from '../requests/kit/client-info';
import type { StatementCache } from '../database/prepared';
import { HttpError } from '../requests/kit/http-error';
import type { IsSignedInAddress } from '../sessions/session-store';
import { createRandomToken, same, type ServerKey } from '../secrets';
import type { StoredRateLimiters } from '../requests/kit/stored-rate-limiters';
import type { RateLimiter } from '../requests/kit/rate-limiter';
import { canonicalMailboxOf } from './address';
import type { EmailKind } from './daily-limit';
import type { EmailContent } from './message';
import type { Mailer } from './mailer';
import { createCodeEmail, type CodePurpose } from './texts';

const LIFE_MS = 10 * MINUTE;
const AGAIN_MS = MINUTE;
/** Anybody may ask for these. The others take a password or a session. */
const FOR_ANYBODY: readonly CodePurpose[] = ['register', 'reset'];
const TRIED_OUT = { status: 403, code: 'too_many_attempts' } as const;

/** What a code is for. An address has one live code for each purpose. */
export interface CodeSubject {
  mail: string;
  purpose: CodePurpose;
  /** The account that asked for it; no other can use it. */
  account?: string;
}

interface Row {
  seed: string;
  at: number;
  note: string | null;
}

function countedAs({ mail, purpose }: CodeSubject): string {
  return `${purpose}:${canonicalMailboxOf(mail)}`;
}

/**
 * Anybody may ask for a letter to anybody, and guess. So a stranger's letters and guesses are counted apart from those
 * of the mailbox's owner, and a letter that a stranger asks for leaves the code of the one before good.
 */
export class EmailCodes {
  /** By purpose, so that a stranger who asks for resets can't use up the letters of a sign-in. */
  private readonly perMailbox: RateLimiter;
  private readonly perMailboxAndNetwork: RateLimiter;
  /** Letters that tell a stranger of nothing but somebody's mistake. */
  private readonly vain: { perMailbox: RateLimiter; perNetwork: RateLimiter };
  private readonly triesAtMailbox: RateLimiter;
  private readonly triesOfNetwork: RateLimiter;
  /** The mailboxes, by purpose, to which a letter is on its way. */
  private readonly sending = new Set<string>();

  constructor(
    private readonly sql: StatementCache,
    private readonly key: ServerKey,
    private readonly post: Mailer,
    kept: StoredRateLimiters,
    private readonly isHome: IsSignedInAddress,
    unlimited: boolean,
  ) {
    const most = (letters: number) => (unlimited ? Infinity : letters);
    this.triesAtMailbox = kept.createLimiter('tries at a mailbox', 50, HOUR, TRIED_OUT);
    this.triesOfNetwork = kept.createLimiter('tries of a network', 5, LIFE_MS, TRIED_OUT);
    this.perMailbox = kept.createLimiter('letters to a mailbox', most(20), DAY / 2);
    this.perMailboxAndNetwork = kept.createLimiter('letters of a network to a mailbox', most(7), DAY / 2);
    this.vain = {
      perMailbox: kept.createLimiter('vain letters to a mailbox', 1, DAY),
      perNetwork: kept.createLimiter('vain letters of a network', most(3), DAY),
    };
  }

  /** Seconds until the next letter may go; 0 when it may now. */
  wait(claim: CodeSubject): number {
    if (this.sending.has(countedAs(claim))) return AGAIN_MS / SECOND;
    const row = this.live(claim);
    return row ? Math.max(0, Math.ceil((row.at + AGAIN_MS - Date.now()) / SECOND)) : 0;
  }

  /**
   * A new code counts only once its letter has gone: else every letter that fails would bring fresh guesses, and no
   * limit would see them. With `nobody`, the words for an address that has nothing to use the code for, it is kept but
   * told to no one.
   */
  async send(claim: CodeSubject, { ip, language }: ClientInfo, nobody?: EmailContent): Promise<void> {
    const retryAfter = this.wait(claim);
    if (retryAfter) {
      const sent = this.live(claim) !== undefined;
      throw new HttpError(429, 'too_soon', 'A letter went a moment ago', { retryAfter, sent });
    }
    const [mailbox, network] = [countedAs(claim), clientAddressOf(ip)];
    const asker = `${network} ${mailbox}`;
    if (!this.isHome(claim.mail, ip)) this.perMailbox.check(mailbox);
    this.perMailboxAndNetwork.check(asker);

    const known = this.live(claim);
    const seed = known?.seed ?? createRandomToken();
    this.sending.add(mailbox);
    try {
      const kind = FOR_ANYBODY.includes(claim.purpose) ? 'code' : 'ownCode';
      if (nobody) await this.tellNobody(kind, claim.mail, network, nobody);
      else await this.post.send(kind, claim.mail, createCodeEmail(language, claim.purpose, this.codeOf(claim, seed)));
    } finally {
      this.sending.delete(mailbox);
    }
    this.perMailbox.add(mailbox);
    this.perMailboxAndNetwork.add(asker);
    this.triesOfNetwork.clearKey(asker);
    const { mail, purpose } = claim;
    // Changes nothing when the code was used meanwhile.
    if (known) this.sql('UPDATE letter_codes SET at = ? WHERE mail = ? AND purpose = ?').run(Date.now(), mail, purpose);
    else this.sql('REPLACE INTO letter_codes VALUES (?, ?, ?, ?, NULL)').run(mail, purpose, seed, Date.now());
  }

  /** Refuses a wrong code, and leaves a right one good for the next step. Gives what was noted with it. */
  check(claim: CodeSubject, code: string, { ip }: ClientInfo): string | null {
    const row = this.live(claim);
    if (!row) throw new HttpError(403, 'expired', 'The code is no longer valid');
    const mailbox = countedAs(claim);
    const guesser = `${clientAddressOf(ip)} ${mailbox}`;
    this.triesOfNetwork.check(guesser);
    if (!this.isHome(claim.mail, ip)) this.triesAtMailbox.check(mailbox);
    if (same(this.codeOf(claim, row.seed), code.replace(/\D/g, ''))) return row.note;
    this.triesOfNetwork.add(guesser);
    this.triesAtMailbox.add(mailbox);
    throw new HttpError(403, 'wrong_code', 'The code is wrong');
  }

  note({ mail, purpose }: CodeSubject, note: string): void {
    this.sql('UPDATE letter_codes SET note = ? WHERE mail = ? AND purpose = ?').run(note, mail, purpose);
  }

  /** Once all that the code was for has succeeded. */
  spend({ mail, purpose }: CodeSubject): void {
    this.sql('DELETE FROM letter_codes WHERE mail = ? AND purpose = ?').run(mail, purpose);
  }

  sweep(): void {
    const now = Date.now();
    this.sql('DELETE FROM letter_codes WHERE at NOT BETWEEN ? AND ?').run(now - LIFE_MS, now + LIFE_MS);
  }

  /** One such letter a day explains a mistake; more would pester somebody who has nothing to do with this server. */
  private async tellNobody(kind: EmailKind, mail: string, network: string, words: EmailContent): Promise<void> {
    const { perMailbox, perNetwork } = this.vain;
    const mailbox = canonicalMailboxOf(mail);
    if (perMailbox.isLimitReached(mailbox) || perNetwork.isLimitReached(network))
      return this.post.simulateSending(kind);
    await this.post.send(kind, mail, words);
    perMailbox.add(mailbox);
    perNetwork.add(network);
  }

  private live({ mail, purpose }: CodeSubject): Row | undefined {
    const row = this.sql<Row>('SELECT seed, at, note FROM letter_codes WHERE mail = ? AND purpose = ?').get(
      mail,
      purpose,
    );
    return isOlderThan(row?.at, LIFE_MS) ? undefined : row;
  }

  /** The database holds the seed alone, and without the server's key that tells nothing. */
  private codeOf({ mail, purpose, account = '' }: CodeSubject, seed: string): string {
    const signed = Buffer.from(this.key.sign('letter', mail, purpose, account, seed), 'base64url');
    return String(signed.readUIntBE(0, 6) % 1e6).padStart(6, '0');
  }
}
