import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { DAY } from '../../src/foundation/time/durations';
import type { StoredRateLimiters } from '../requests/kit/stored-rate-limiters';
import { HttpError } from '../requests/kit/http-error';
import { ConcurrencyLimiter } from '../requests/load-control/concurrency-limiter';
import { getCurrentClientNetwork } from '../requests/load-control/server-task';
import type { Settings } from '../settings';
import { createSmtpTransport, createFolderTransport } from './transports';
import { DailyEmailLimit, type DeliveryResult, type EmailKind } from './daily-limit';
import type { EmailTransport, EmailMessage, EmailContent } from './message';

/**
 * The default limit for all e-mails that the server sends per day. It is what mail providers usually allow an ordinary
 * mailbox.
 */
const DEFAULT_MAX_PER_DAY = 500;
/**
 * How many e-mails are sent at the same time, in total and per client. Each needs its own connection, and mail servers
 * limit the connections of a sender.
 */
const CONCURRENCY = { maxRunning: 10, maxRunningPerClient: 5, maxWaitingPerClient: Infinity };

/**
 * Returns the network of the client whose request causes an e-mail, because the number of e-mails is limited for each
 * network. Returns an empty text for the server's own e-mails.
 */
function getCausingNetwork(): string {
  return getCurrentClientNetwork() ?? '';
}

/** Sends all e-mails of the server. If no mail server is set up, they are stored in a folder on this machine. */
export class Mailer {
  private readonly folderTransport: EmailTransport;
  private readonly transport: EmailTransport;
  private readonly adminAddresses: readonly string[];
  private readonly dailyLimit: DailyEmailLimit;
  private readonly limiter = new ConcurrencyLimiter(CONCURRENCY);
  /**
   * How long it took to send the last e-mail for which a user waited, in milliseconds. `simulateSending` waits for the
   * same time, so that a client can't tell whether an e-mail was sent.
   */
  private lastDurationMs = 0;

  constructor(
    storedLimiters: StoredRateLimiters,
    {
      dataDir,
      smtp,
      admins = [],
      supportMail,
      printLetters = false,
      unlimited,
      maxEmailsPerDay: maxPerDay = DEFAULT_MAX_PER_DAY,
    }: Settings,
  ) {
    const maxCount = unlimited ? Infinity : maxPerDay;
    this.dailyLimit = new DailyEmailLimit(storedLimiters.createLimiter('letters', maxCount, DAY), maxCount);
    this.folderTransport = createFolderTransport(join(dataDir, 'letters'), printLetters);
    this.transport = smtp ? createSmtpTransport(smtp.url, smtp.from, smtp.name) : this.folderTransport;
    this.adminAddresses = [...new Set(supportMail ? [supportMail, ...admins] : admins)];
  }

  /** Sends an e-mail that the user waits for, such as one with a code. Throws if it couldn't be sent. */
  async send(kind: EmailKind, to: string, content: EmailContent): Promise<void> {
    const sendEmail = async (): Promise<void> => {
      const began = performance.now();
      await this.transport({ ...content, to: [to] });
      this.lastDurationMs = performance.now() - began;
    };
    const wasSent = await this.dailyLimit.sendAndCount(kind, getCausingNetwork(), () => this.deliver(sendEmail));
    if (!wasSent) throw new HttpError(502, 'mail_failed', 'The letter could not be sent');
  }

  /**
   * Sends nothing, but takes as long as sending the last e-mail and counts against the same limit. So the client can't
   * tell whether an e-mail was sent.
   */
  async simulateSending(kind: EmailKind): Promise<void> {
    await this.dailyLimit.sendAndCount(kind, getCausingNetwork(), () => this.deliver(() => sleep(this.lastDurationMs)));
  }

  /** Whether the client may still cause a security notice today. */
  canNotify(kind: EmailKind, clientNetwork: string): boolean {
    return this.dailyLimit.isAllowed(kind, clientNetwork);
  }

  /** Sends a security notice. Returns whether it was sent, and throws if the client has reached its limit. */
  sendNotice(kind: EmailKind, clientNetwork: string, to: string, content: EmailContent): Promise<boolean> {
    return this.dailyLimit.sendAndCount(kind, clientNetwork, () =>
      this.deliver(() => this.transport({ ...content, to: [to] })),
    );
  }

  /**
   * Sends an e-mail to the support address and all admins. Returns whether it was sent, and never throws. If the server
   * has no such addresses, the e-mail is stored in a folder on this machine.
   */
  async sendToAdmins(email: Omit<EmailMessage, 'to'>): Promise<boolean> {
    const { adminAddresses } = this;
    if (adminAddresses.length === 0)
      return (await this.deliver(() => this.folderTransport({ ...email, to: adminAddresses }))) === 'went';
    const clientNetwork = getCausingNetwork();
    if (!this.dailyLimit.isAllowed('toTeam', clientNetwork)) return false;
    return this.dailyLimit.sendAndCount(
      'toTeam',
      clientNetwork,
      () => this.deliver(() => this.transport({ ...email, to: adminAddresses })),
      adminAddresses.length,
    );
  }

  private async deliver(sendEmail: () => Promise<void>): Promise<DeliveryResult> {
    try {
      await this.limiter.run(sendEmail);
      return 'went';
    } catch (error) {
      const { message, command, responseCode = 0 } = error as Error & { command?: string; responseCode?: number };
      console.error(`A letter didn't go: ${message}`);
      return command === 'RCPT TO' && responseCode >= 500 ? 'refused' : 'failed';
    }
  }
}
