/** Six digits by letter, which prove that somebody reads a mailbox. */
import { setTimeout as sleep } from 'node:timers/promises';
import { longAgo } from '../../src/foundation/time/age';
import { DAY, HOUR, MINUTE, SECOND } from '../../src/foundation/time/durations';
import { type Caller, siteOf } from '../requests/caller';
import type { Prepared } from '../database/prepared';
import { Refusal } from '../requests/refusal';
import type { IsHome } from '../sessions/sessions';
import { randomText, same, type ServerKey } from '../secrets';
import { Tally } from '../requests/tally';
import type { Words } from './letter';
import type { Post } from './post';
import { codeLetter, type Purpose } from './texts';

const LIFE_MS = 10 * MINUTE;
const AGAIN_MS = MINUTE;
const TRIED_OUT = { status: 403, code: 'too_many_attempts' } as const;

/** What a code is for. An address has one live code for each purpose. */
export interface Claim {
  mail: string;
  purpose: Purpose;
  /** The account that asked for it; no other can use it. */
  account?: string;
}

interface Row {
  seed: string;
  at: number;
  note: string | null;
}

function mailboxOf({ mail, purpose }: Claim): string {
  return `${purpose}:${mail}`;
}

/**
 * Anybody may ask for a letter to anybody, and guess. So a stranger's letters and guesses are counted apart from those
 * of the mailbox's owner, and a letter that a stranger asks for leaves the code of the one before good.
 */
export class LetterCodes {
  /** By purpose, so that a stranger who asks for resets can't use up the letters of a sign-in. */
  private readonly perMailbox: Tally;
  private readonly perMailboxAndNetwork: Tally;
  private readonly perNetwork: Tally;
  /** Letters that tell a stranger of nothing but somebody's mistake. */
  private readonly vain: { perMailbox: Tally; perNetwork: Tally };
  private readonly triesAtMailbox = new Tally(50, HOUR, TRIED_OUT);
  private readonly triesOfNetwork = new Tally(5, LIFE_MS, TRIED_OUT);
  /** The mailboxes, by purpose, to which a letter is on its way. */
  private readonly sending = new Set<string>();
  /** How long the last letter was on its way. */
  private tookMs = 0;

  constructor(
    private readonly sql: Prepared,
    private readonly key: ServerKey,
    private readonly post: Post,
    private readonly isHome: IsHome,
    unlimited: boolean,
  ) {
    const most = (letters: number) => (unlimited ? Infinity : letters);
    this.perMailbox = new Tally(most(20), DAY / 2);
    this.perMailboxAndNetwork = new Tally(most(7), DAY / 2);
    this.perNetwork = new Tally(most(30), HOUR);
    this.vain = { perMailbox: new Tally(1, DAY), perNetwork: new Tally(most(3), DAY) };
  }

  /** Seconds until the next letter may go; 0 when it may now. */
  wait(claim: Claim): number {
    if (this.sending.has(mailboxOf(claim))) return AGAIN_MS / SECOND;
    const row = this.live(claim);
    return row ? Math.max(0, Math.ceil((row.at + AGAIN_MS - Date.now()) / SECOND)) : 0;
  }

  /**
   * A new code counts only once its letter has gone: else every letter that fails would bring fresh guesses, and no
   * limit would see them. With `nobody`, the words for an address that has nothing to use the code for, it is kept but
   * told to no one.
   */
  async send(claim: Claim, { ip, language }: Caller, nobody?: Words): Promise<void> {
    const retryAfter = this.wait(claim);
    if (retryAfter) {
      const sent = this.live(claim) !== undefined;
      throw new Refusal(429, 'too_soon', 'A letter went a moment ago', { retryAfter, sent });
    }
    const [mailbox, network] = [mailboxOf(claim), siteOf(ip)];
    const asker = `${network} ${mailbox}`;
    if (!this.isHome(claim.mail, ip)) this.perMailbox.check(mailbox);
    this.perMailboxAndNetwork.check(asker);
    this.perNetwork.take(network);

    const known = this.live(claim);
    const seed = known?.seed ?? randomText();
    this.sending.add(mailbox);
    try {
      if (nobody) await this.tellNobody(claim.mail, network, nobody);
      else await this.carry(claim.mail, codeLetter(language, claim.purpose, this.codeOf(claim, seed)));
    } finally {
      this.sending.delete(mailbox);
    }
    this.perMailbox.add(mailbox);
    this.perMailboxAndNetwork.add(asker);
    this.triesOfNetwork.forget(asker);
    const { mail, purpose } = claim;
    // Changes nothing when the code was used meanwhile.
    if (known) this.sql('UPDATE letter_codes SET at = ? WHERE mail = ? AND purpose = ?').run(Date.now(), mail, purpose);
    else this.sql('REPLACE INTO letter_codes VALUES (?, ?, ?, ?, NULL)').run(mail, purpose, seed, Date.now());
  }

  /** Refuses a wrong code, and leaves a right one good for the next step. Gives what was noted with it. */
  check(claim: Claim, code: string, { ip }: Caller): string | null {
    const row = this.live(claim);
    if (!row) throw new Refusal(403, 'expired', 'The code is no longer valid');
    const mailbox = mailboxOf(claim);
    const guesser = `${siteOf(ip)} ${mailbox}`;
    this.triesOfNetwork.check(guesser);
    if (!this.isHome(claim.mail, ip)) this.triesAtMailbox.check(mailbox);
    if (same(this.codeOf(claim, row.seed), code.replace(/\D/g, ''))) return row.note;
    this.triesOfNetwork.add(guesser);
    this.triesAtMailbox.add(mailbox);
    throw new Refusal(403, 'wrong_code', 'The code is wrong');
  }

  note({ mail, purpose }: Claim, note: string): void {
    this.sql('UPDATE letter_codes SET note = ? WHERE mail = ? AND purpose = ?').run(note, mail, purpose);
  }

  /** Once all that the code was for has succeeded. */
  spend({ mail, purpose }: Claim): void {
    this.sql('DELETE FROM letter_codes WHERE mail = ? AND purpose = ?').run(mail, purpose);
  }

  sweep(): void {
    const now = Date.now();
    this.sql('DELETE FROM letter_codes WHERE at NOT BETWEEN ? AND ?').run(now - LIFE_MS, now + LIFE_MS);
  }

  /** One such letter a day explains a mistake; more would pester somebody who has nothing to do with this server. */
  private async tellNobody(mail: string, network: string, words: Words): Promise<void> {
    const { perMailbox, perNetwork } = this.vain;
    // As long as a letter takes: a quick answer would tell that the address has no account.
    if (perMailbox.isFull(mail) || perNetwork.isFull(network)) return sleep(this.tookMs);
    await this.carry(mail, words);
    perMailbox.add(mail);
    perNetwork.add(network);
  }

  private async carry(mail: string, words: Words): Promise<void> {
    const began = performance.now();
    await this.post.send(mail, words);
    this.tookMs = performance.now() - began;
  }

  private live({ mail, purpose }: Claim): Row | undefined {
    const row = this.sql<Row>('SELECT seed, at, note FROM letter_codes WHERE mail = ? AND purpose = ?').get(
      mail,
      purpose,
    );
    return longAgo(row?.at, LIFE_MS) ? undefined : row;
  }

  /** The database holds the seed alone, and without the server's key that tells nothing. */
  private codeOf({ mail, purpose, account = '' }: Claim, seed: string): string {
    const signed = Buffer.from(this.key.sign('letter', mail, purpose, account, seed), 'base64url');
    return String(signed.readUIntBE(0, 6) % 1e6).padStart(6, '0');
  }
}
