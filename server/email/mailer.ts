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

/** How many e-mails an ordinary mailbox may send per day. */
const USUAL_DAY = 500;
/** Each e-mail needs its own connection, and mail servers limit the connections of a sender. */
const AT_ONCE = { atOnce: 10, ofOne: 5, waiting: Infinity };

/** Returns the client network whose limit an e-mail counts against. The server's own e-mails share one limit. */
function whoCauses(): string {
  return currentClientAddress() ?? '';
}

/** Sends all e-mails of the server. Without a mail server they are stored in a folder on this machine. */
export class Mailer {
  private readonly folder: EmailTransport;
  private readonly carrier: EmailTransport;
  private readonly team: readonly string[];
  private readonly day: DailyEmailLimit;
  private readonly turns = new ConcurrencyLimiter(AT_ONCE);
  /** How long it took to send the last e-mail, in milliseconds. */
  private tookMs = 0;

  constructor(
    storedLimiters: StoredRateLimiters,
    {
      dataDir,
      smtp,
      admins = [],
      supportMail,
      printLetters = false,
      unlimited,
      maxEmailsPerDay: maxPerDay = USUAL_DAY,
    }: Settings,
  ) {
    const maxCount = unlimited ? Infinity : maxPerDay;
    this.day = new DailyEmailLimit(storedLimiters.createLimiter('letters', maxCount, DAY), maxCount);
    this.folder = createFolderTransport(join(dataDir, 'letters'), printLetters);
    this.carrier = smtp ? createSmtpTransport(smtp.url, smtp.from, smtp.name) : this.folder;
    this.team = [...new Set(supportMail ? [supportMail, ...admins] : admins)];
  }

  /** Sends an e-mail that the user waits for, such as one with a code. Throws if it couldn't be sent. */
  async send(kind: EmailKind, to: string, content: EmailContent): Promise<void> {
    const sendEmail = async (): Promise<void> => {
      const began = performance.now();
      await this.carrier({ ...content, to: [to] });
      this.tookMs = performance.now() - began;
    };
    const wasSent = await this.day.count(kind, whoCauses(), () => this.inTurn(sendEmail));
    if (!wasSent) throw new HttpError(502, 'mail_failed', 'The letter could not be sent');
  }

  /** Sends nothing, but takes the same time. So the client can't tell whether an e-mail was sent. */
  async simulateSending(kind: EmailKind): Promise<void> {
    await this.day.count(kind, whoCauses(), () => this.inTurn(() => sleep(this.tookMs)));
  }

  /** Whether another security notice may be sent because of this client. */
  canNotify(kind: EmailKind, clientNetwork: string): boolean {
    return this.day.hasRoom(kind, clientNetwork);
  }

  /** Sends a security notice. Returns whether it was sent, and throws if the client has reached its limit. */
  tell(kind: EmailKind, clientNetwork: string, to: string, content: EmailContent): Promise<boolean> {
    return this.day.count(kind, clientNetwork, () => this.inTurn(() => this.carrier({ ...content, to: [to] })));
  }

  /**
   * Sends an e-mail to all admins. Returns whether it was sent, and never throws. Without admins it is stored in the
   * folder.
   */
  async toAdmins(email: Omit<EmailMessage, 'to'>): Promise<boolean> {
    const { team: adminAddresses } = this;
    if (adminAddresses.length === 0)
      return (await this.inTurn(() => this.folder({ ...email, to: adminAddresses }))) === 'went';
    const clientNetwork = whoCauses();
    if (!this.day.hasRoom('toTeam', clientNetwork)) return false;
    return this.day.count(
      'toTeam',
      clientNetwork,
      () => this.inTurn(() => this.carrier({ ...email, to: adminAddresses })),
      adminAddresses.length,
    );
  }

  private async inTurn(sendEmail: () => Promise<void>): Promise<DeliveryResult> {
    try {
      await this.turns.take(sendEmail);
      return 'went';
    } catch (error) {
      const { message, command, responseCode = 0 } = error as Error & { command?: string; responseCode?: number };
      console.error(`A letter didn't go: ${message}`);
      return command === 'RCPT TO' && responseCode >= 500 ? 'refused' : 'failed';
    }
  }
}
