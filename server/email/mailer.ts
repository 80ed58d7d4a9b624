import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { DAY } from '../../src/foundation/time/durations';
import type { StoredRateLimiters } from '../requests/kit/stored-rate-limiters';
import { HttpError } from '../requests/kit/http-error';
import { ConcurrencyLimiter } from '../requests/waiting/concurrency-limiter';
import { currentClientAddress } from '../requests/waiting/work';
import type { Settings } from '../settings';
import { createSmtpTransport, createFolderTransport } from './transports';
import { DailyEmailLimit, type DeliveryResult, type EmailKind } from './daily-limit';
import type { EmailTransport, EmailMessage, EmailContent } from './message';

/** What an ordinary mailbox may send. */
const USUAL_DAY = 500;
/** Each has a connection of its own, and a mail server takes only so many from one sender. */
const AT_ONCE = { atOnce: 10, ofOne: 5, waiting: Infinity };

/** Whose day's letters one more counts among; those that the server sends of its own accord have a share like an address. */
function whoCauses(): string {
  return currentClientAddress() ?? '';
}

/** Sends the server's letters. Without a mail server they stay on this machine, and no path shows them. */
export class Mailer {
  private readonly folder: EmailTransport;
  private readonly carrier: EmailTransport;
  private readonly team: readonly string[];
  private readonly day: DailyEmailLimit;
  private readonly turns = new ConcurrencyLimiter(AT_ONCE);
  /** How long the last letter was on its way. */
  private tookMs = 0;

  constructor(
    kept: StoredRateLimiters,
    {
      dataDir,
      smtp,
      admins = [],
      supportMail,
      printLetters = false,
      unlimited,
      maxEmailsPerDay: mailADay = USUAL_DAY,
    }: Settings,
  ) {
    const most = unlimited ? Infinity : mailADay;
    this.day = new DailyEmailLimit(kept.createLimiter('letters', most, DAY), most);
    this.folder = createFolderTransport(join(dataDir, 'letters'), printLetters);
    this.carrier = smtp ? createSmtpTransport(smtp.url, smtp.from, smtp.name) : this.folder;
    this.team = [...new Set(supportMail ? [supportMail, ...admins] : admins)];
  }

  /** For a letter with a code, that somebody waits for: refuses when it didn't go. */
  async send(kind: EmailKind, to: string, words: EmailContent): Promise<void> {
    const carry = async (): Promise<void> => {
      const began = performance.now();
      await this.carrier({ ...words, to: [to] });
      this.tookMs = performance.now() - began;
    };
    const went = await this.day.count(kind, whoCauses(), () => this.inTurn(carry));
    if (!went) throw new HttpError(502, 'mail_failed', 'The letter could not be sent');
  }

  /** Sends nothing, which nobody who asked for a letter can tell. */
  async simulateSending(kind: EmailKind): Promise<void> {
    await this.day.count(kind, whoCauses(), () => this.inTurn(() => sleep(this.tookMs)));
  }

  /** Whether an owner can be told now of what somebody at that address has done. */
  canNotify(kind: EmailKind, cause: string): boolean {
    return this.day.hasRoom(kind, cause);
  }

  /** Answers whether it went, and refuses when the address has had its share. */
  tell(kind: EmailKind, cause: string, to: string, words: EmailContent): Promise<boolean> {
    return this.day.count(kind, cause, () => this.inTurn(() => this.carrier({ ...words, to: [to] })));
  }

  /** Never fails; answers whether it went. A server without admins puts it into the folder. */
  async toAdmins(letter: Omit<EmailMessage, 'to'>): Promise<boolean> {
    const { team } = this;
    if (team.length === 0) return (await this.inTurn(() => this.folder({ ...letter, to: team }))) === 'went';
    const cause = whoCauses();
    if (!this.day.hasRoom('toTeam', cause)) return false;
    return this.day.count('toTeam', cause, () => this.inTurn(() => this.carrier({ ...letter, to: team })), team.length);
  }

  private async inTurn(carry: () => Promise<void>): Promise<DeliveryResult> {
    try {
      await this.turns.take(carry);
      return 'went';
    } catch (error) {
      const { message, command, responseCode = 0 } = error as Error & { command?: string; responseCode?: number };
      console.error(`A letter didn't go: ${message}`);
      return command === 'RCPT TO' && responseCode >= 500 ? 'refused' : 'failed';
    }
  }
}
