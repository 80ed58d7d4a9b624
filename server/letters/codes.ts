/** Six digits by letter, which prove that somebody reads a mailbox. */
import { DAY, HOUR, MINUTE, SECOND } from '../../src/foundation/time/durations';
import { type Caller, networkOf } from '../requests/caller';
import type { Prepared } from '../database/prepared';
import { Refusal } from '../requests/refusal';
import { randomDigits, same, type ServerKey } from '../secrets';
import { Tally } from '../requests/tally';
import type { Words } from './letter';
import type { Post } from './post';
import { codeLetter, type Purpose } from './texts';

const LIFE_MS = 10 * MINUTE;
const AGAIN_MS = MINUTE;
const TRIES = 5;

/** What a code is for. An address has one live code for each purpose. */
export interface Claim {
  mail: string;
  purpose: Purpose;
  /** The account that asked for it; no other can use it. */
  account?: string;
}

interface Row {
  hash: string;
  at: number;
  tries: number;
  note: string | null;
}

function mailboxOf({ mail, purpose }: Claim): string {
  return `${purpose}:${mail}`;
}

export class LetterCodes {
  /** By purpose, so that a stranger who asks for resets can't use up the letters of a sign-in. */
  private readonly perMailbox: Tally;
  /** Fewer than a mailbox may get: a stranger who asks for them all would shut its owner out until tomorrow. */
  private readonly perAsker: Tally;
  private readonly perSender: Tally;
  /** The mailboxes, by purpose, to which a letter is on its way. */
  private readonly sending = new Set<string>();

  constructor(
    private readonly sql: Prepared,
    private readonly key: ServerKey,
    private readonly post: Post,
    unlimited: boolean,
  ) {
    this.perMailbox = new Tally(unlimited ? Infinity : 10, DAY / 2);
    this.perAsker = new Tally(unlimited ? Infinity : 7, DAY / 2);
    this.perSender = new Tally(unlimited ? Infinity : 30, HOUR);
  }

  /** Seconds until the next letter may go; 0 when it may now. */
  wait(claim: Claim): number {
    if (this.sending.has(mailboxOf(claim))) return AGAIN_MS / SECOND;
    const row = this.live(claim);
    return row ? Math.max(0, Math.ceil((row.at + AGAIN_MS - Date.now()) / SECOND)) : 0;
  }

  /**
   * A code counts only once its letter has gone: else every letter that fails would bring fresh guesses, and no limit
   * would see them. Until then the earlier code stays good. With `instead`, the code is kept but told to nobody.
   */
  async send(claim: Claim, caller: Caller, instead?: Words): Promise<void> {
    const retryAfter = this.wait(claim);
    if (retryAfter) {
      const sent = this.live(claim) !== undefined;
      throw new Refusal(429, 'too_soon', 'A letter went a moment ago', { retryAfter, sent });
    }
    const [mailbox, network] = [mailboxOf(claim), networkOf(caller.ip)];
    const asker = `${network} ${mailbox}`;
    this.perMailbox.check(mailbox);
    this.perAsker.check(asker);
    this.perSender.take(network);

    const code = randomDigits(6);
    this.sending.add(mailbox);
    try {
      await this.post.send(claim.mail, instead ?? codeLetter(caller.language, claim.purpose, code));
    } finally {
      this.sending.delete(mailbox);
    }
    this.perMailbox.add(mailbox);
    this.perAsker.add(asker);
    this.keep(claim, { hash: this.hashOf(claim, code), at: Date.now(), tries: 0, note: null });
  }

  /** Refuses a wrong code, and leaves a right one good for the next step. Gives what was noted with it. */
  check(claim: Claim, code: string): string | null {
    const row = this.live(claim);
    if (!row) throw new Refusal(403, 'expired', 'The code is no longer valid');
    if (row.tries >= TRIES) throw new Refusal(403, 'too_many_attempts', 'Ask for a new code');
    if (same(row.hash, this.hashOf(claim, code.replace(/\D/g, '')))) return row.note;
    this.keep(claim, { ...row, tries: row.tries + 1 });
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
    this.sql('DELETE FROM letter_codes WHERE at <= ?').run(Date.now() - LIFE_MS);
  }

  private live({ mail, purpose }: Claim): Row | undefined {
    return this.sql<Row>(
      'SELECT hash, at, tries, note FROM letter_codes WHERE mail = ? AND purpose = ? AND at > ?',
    ).get(mail, purpose, Date.now() - LIFE_MS);
  }

  private keep({ mail, purpose }: Claim, row: Row): void {
    this.sql('REPLACE INTO letter_codes VALUES (@mail, @purpose, @hash, @at, @tries, @note)').run({
      ...row,
      mail,
      purpose,
    });
  }

  private hashOf({ mail, purpose, account = '' }: Claim, code: string): string {
    return this.key.sign('letter', mail, purpose, account, code);
  }
}
