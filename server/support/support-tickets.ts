/**
 * Messages to the support team. Each is stored before the device gets a response, then sent by e-mail to the admins.
 */
import type { FastifyRequest } from 'fastify';
import { type Static, Type } from 'typebox';
import { DAY } from '../../src/foundation/time/durations';
import type { AccountServices } from '../accounts/services';
import { createValidator, OptionalOrNull, createInvalidFieldErrorOption } from '../requests/kit/body';
import { getClientNetwork } from '../requests/kit/client-info';
import { isJpeg } from '../media/jpeg';
import { HttpError } from '../requests/kit/http-error';
import { hashSecret } from '../secrets';
import { RateLimiter } from '../requests/kit/rate-limiter';
import { runEvenIfClientDisconnects } from '../requests/load-control/server-task';

const KEEP_SENT_MS = 90 * DAY;
/**
 * The most characters that are kept of a message's text, and of each additional field such as its title. Longer texts
 * are cut instead of refused, because the device would send a refused message again and again.
 */
const MAX_LENGTHS = { text: 50_000, aside: 4000 };
/**
 * The limit for all stored messages together, so that nobody can fill the server's disk. When it is exceeded, the
 * oldest messages that were already sent to the admins are deleted.
 */
const MAX_STORED_BYTES = 500 * 1024 * 1024;

const MessageBody = Type.Object({
  clientId: Type.String({ minLength: 1, maxLength: 128 }),
  createdAt: OptionalOrNull(Type.String()),
  topic: OptionalOrNull(Type.Enum(['bug', 'question', 'idea', 'other'])),
  title: OptionalOrNull(Type.String()),
  text: Type.String(),
  contact: OptionalOrNull(Type.String()),
  diagnostics: OptionalOrNull(Type.Object({})),
  images: Type.Optional(
    Type.Array(Type.Object({ data: Type.String() }), { maxItems: 4, ...createInvalidFieldErrorOption('bad_image') }),
  ),
});
const validateMessage = createValidator(MessageBody);

interface Ticket {
  id: string;
  subject: string;
  text: string;
}

function decodePictures({ images = [] }: Static<typeof MessageBody>): Buffer[] {
  const pictures = images.map(({ data }) => Buffer.from(data, 'base64'));
  if (pictures.every(isJpeg)) return pictures;
  throw new HttpError(400, 'bad_image', 'Pictures must be JPEG');
}

/**
 * Creates the text of the e-mail to the admins. Its first line names the signed-in account, so that a sender can't
 * pretend to be somebody else.
 */
function createTicketText(message: Static<typeof MessageBody>, mail: string | undefined): string {
  const facts = {
    Account: mail ?? 'not signed in',
    Contact: message.contact,
    Written: message.createdAt,
    Title: message.title,
    Device: message.diagnostics && JSON.stringify(message.diagnostics),
  };
  const lines = Object.entries(facts).flatMap(([name, value]) =>
    value ? [`${name}: ${value.slice(0, MAX_LENGTHS.aside).replace(/\s+/g, ' ')}`] : [],
  );
  const cut = message.text.length > MAX_LENGTHS.text ? '\n[…]' : '';
  return `${lines.join('\n')}\n\n${message.text.slice(0, MAX_LENGTHS.text)}${cut}`;
}

export class SupportTicketOutbox {
  /**
   * Limits the messages per network and day. Further messages are refused with status 403 instead of 429, because a
   * device deletes the pictures of a message after a 429.
   */
  private readonly dailyLimiter: RateLimiter;
  private currentRun = Promise.resolve();

  constructor(
    private readonly services: AccountServices,
    private readonly maxBytes = MAX_STORED_BYTES,
  ) {
    this.dailyLimiter = new RateLimiter(services.settings.unlimited ? Infinity : 20, DAY, {
      status: 403,
      code: 'too_soon',
    });
  }

  /**
   * Stores the support message that a request contains, and starts sending it to the admins. A repeated message is
   * accepted but stored only once.
   */
  receive(request: FastifyRequest, defaultTopic: string): object {
    const { db, sql, auth } = this.services;
    const message = validateMessage(request.body);
    const { text } = message;
    // The message's id comes from the device and can be any text. It is hashed, because SQLite doesn't return every
    // text unchanged.
    const id = hashSecret(message.clientId);
    if (sql('SELECT 1 FROM tickets WHERE id = ?').get(id)) return {};
    if (!text.trim()) throw new HttpError(400, 'text_required', 'The message is empty');
    const pictures = decodePictures(message);
    this.dailyLimiter.take(getClientNetwork(request.ip));

    const account = auth.findSignedIn(request)?.account;
    const subject = `Jovimar support: ${message.topic ?? defaultTopic}`;
    db.transaction(() => {
      this.deleteOldest();
      const row = [id, account?.id ?? null, Date.now(), subject, createTicketText(message, account?.mail)];
      sql('INSERT INTO tickets (id, account, at, subject, text) VALUES (?, ?, ?, ?, ?)').run(...row);
      for (const picture of pictures) sql('INSERT INTO ticket_pictures VALUES (?, ?)').run(id, picture);
    })();
    // This call also sends the messages of other users that are still waiting.
    void runEvenIfClientDisconnects(() => this.sendPending());
    return {};
  }

  /**
   * Sends the waiting messages to the admins, and stops at the first one that can't be sent. Also deletes sent messages
   * that are older than `KEEP_SENT_MS`.
   */
  sendPending(): Promise<void> {
    this.currentRun = this.currentRun.then(() => this.sendAllPending()).catch((error: unknown) => console.error(error));
    return this.currentRun;
  }

  /** Waits until no message is being sent. */
  waitUntilSent(): Promise<void> {
    return this.currentRun;
  }

  /**
   * Deletes the oldest messages that were already e-mailed to the admins, until all stored messages together are within
   * the limit. Messages that still wait to be e-mailed are never deleted. If they alone exceed the limit, the user's
   * new message is refused and stays on the device.
   */
  private deleteOldest(): void {
    const { sql } = this.services;
    const size = sql<{ bytes: number }>(
      `SELECT (SELECT total(octet_length(text)) FROM tickets) + (SELECT total(octet_length(jpeg)) FROM ticket_pictures) AS bytes`,
    );
    const oldest = sql('DELETE FROM tickets WHERE id = (SELECT id FROM tickets WHERE passed_on ORDER BY at LIMIT 1)');
    while ((size.get()?.bytes ?? 0) > this.maxBytes) {
      if (oldest.run().changes === 0) throw new HttpError(507, 'no_space', 'Too many messages wait already');
    }
  }

  private async sendAllPending(): Promise<void> {
    const { sql, mailer } = this.services;
    sql('DELETE FROM tickets WHERE passed_on AND at < ?').run(Date.now() - KEEP_SENT_MS);
    // A message that couldn't be sent goes to the end of the queue, so that it doesn't delay the others.
    const next = sql<Ticket>('SELECT id, subject, text FROM tickets WHERE NOT passed_on ORDER BY tries, at LIMIT 1');
    for (let ticket = next.get(); ticket; ticket = next.get()) {
      const pictures = sql<{ jpeg: Buffer }>('SELECT jpeg FROM ticket_pictures WHERE ticket = ?').all(ticket.id);
      const wasSent = await mailer.sendToAdmins({ ...ticket, pictures: pictures.map(({ jpeg }) => jpeg) });
      sql('UPDATE tickets SET passed_on = ?, tries = tries + 1 WHERE id = ?').run(Number(wasSent), ticket.id);
      if (!wasSent) return;
    }
  }
}
