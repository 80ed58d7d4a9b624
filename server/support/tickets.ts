/** Messages to the support. Each is stored before its sender hears that it arrived, then passed on by letter. */
import type { FastifyRequest } from 'fastify';
import { type Static, Type } from 'typebox';
import { DAY } from '../../src/foundation/time/durations';
import type { AccountServices } from '../accounts/services';
import { createValidator, OptionalOrNull, withErrorCode } from '../requests/kit/body';
import { clientAddressOf } from '../requests/kit/client-info';
import { isJpeg } from '../media/jpeg';
import { HttpError } from '../requests/kit/http-error';
import { hashSecret } from '../secrets';
import { RateLimiter } from '../requests/kit/rate-limiter';
import { runDetached } from '../requests/waiting/work';

const KEPT_MS = 90 * DAY;
/** What is longer is cut. No message is refused for its length: it would wait on its device for ever. */
const LONGEST = { text: 50_000, aside: 4000 };
/** Of all messages together. Beyond that the oldest go early: strangers must not fill the disk of everybody's diaries. */
const MOST_BYTES = 500 * 1024 * 1024;

const Message = Type.Object({
  clientId: Type.String({ minLength: 1, maxLength: 128 }),
  createdAt: OptionalOrNull(Type.String()),
  topic: OptionalOrNull(Type.Enum(['bug', 'question', 'idea', 'other'])),
  title: OptionalOrNull(Type.String()),
  text: Type.String(),
  contact: OptionalOrNull(Type.String()),
  diagnostics: OptionalOrNull(Type.Object({})),
  images: Type.Optional(
    Type.Array(Type.Object({ data: Type.String() }), { maxItems: 4, ...withErrorCode('bad_image') }),
  ),
});
const checked = createValidator(Message);

interface Ticket {
  id: string;
  subject: string;
  text: string;
}

function picturesOf({ images = [] }: Static<typeof Message>): Buffer[] {
  const pictures = images.map(({ data }) => Buffer.from(data, 'base64'));
  if (pictures.every(isJpeg)) return pictures;
  throw new HttpError(400, 'bad_image', 'Pictures must be JPEG');
}

/** What the server knows stands first, where no text of the sender can pass for it. */
function textOf(message: Static<typeof Message>, mail: string | undefined): string {
  const facts = {
    Account: mail ?? 'not signed in',
    Contact: message.contact,
    Written: message.createdAt,
    Title: message.title,
    Device: message.diagnostics && JSON.stringify(message.diagnostics),
  };
  const lines = Object.entries(facts).flatMap(([name, value]) =>
    value ? [`${name}: ${value.slice(0, LONGEST.aside).replace(/\s+/g, ' ')}`] : [],
  );
  const cut = message.text.length > LONGEST.text ? '\n[…]' : '';
  return `${lines.join('\n')}\n\n${message.text.slice(0, LONGEST.text)}${cut}`;
}

export class SupportTickets {
  /** Not 429: on that a device throws the message's pictures away. */
  private readonly ofDay: RateLimiter;
  private passing = Promise.resolve();

  constructor(
    private readonly office: AccountServices,
    private readonly mostBytes = MOST_BYTES,
  ) {
    this.ofDay = new RateLimiter(office.settings.unlimited ? Infinity : 20, DAY, { status: 403, code: 'too_soon' });
  }

  /** Takes the message in a request's body. One that arrives again is accepted again, and kept once. */
  receive(request: FastifyRequest, usualTopic: string): object {
    const { db, sql, people } = this.office;
    const message = checked(request.body);
    const { text } = message;
    // Not every text comes back from the database as it went in.
    const id = hashSecret(message.clientId);
    if (sql('SELECT 1 FROM tickets WHERE id = ?').get(id)) return {};
    if (!text.trim()) throw new HttpError(400, 'text_required', 'The message is empty');
    const pictures = picturesOf(message);
    this.ofDay.take(clientAddressOf(request.ip));

    const account = people.findSignedIn(request)?.account;
    const subject = `Jovimar support: ${message.topic ?? usualTopic}`;
    db.transaction(() => {
      this.makeRoom();
      const row = [id, account?.id ?? null, Date.now(), subject, textOf(message, account?.mail)];
      sql('INSERT INTO tickets (id, account, at, subject, text) VALUES (?, ?, ?, ?, ?)').run(...row);
      for (const picture of pictures) sql('INSERT INTO ticket_pictures VALUES (?, ?)').run(id, picture);
    })();
    // With it go those of others.
    void runDetached(() => this.sendPending());
    return {};
  }

  /** Sends the admins every message that they haven't got yet, and forgets the old ones that they have. */
  sendPending(): Promise<void> {
    this.passing = this.passing.then(() => this.sendWaiting()).catch((error: unknown) => console.error(error));
    return this.passing;
  }

  /** Until no letter is on its way. */
  waitUntilSent(): Promise<void> {
    return this.passing;
  }

  /** One that no admin has got yet stays, and a new one then waits on its device. */
  private makeRoom(): void {
    const { sql } = this.office;
    const size = sql<{ bytes: number }>(
      `SELECT (SELECT total(octet_length(text)) FROM tickets) + (SELECT total(octet_length(jpeg)) FROM ticket_pictures) AS bytes`,
    );
    const oldest = sql('DELETE FROM tickets WHERE id = (SELECT id FROM tickets WHERE passed_on ORDER BY at LIMIT 1)');
    while ((size.get()?.bytes ?? 0) > this.mostBytes) {
      if (oldest.run().changes === 0) throw new HttpError(507, 'no_space', 'Too many messages wait already');
    }
  }

  private async sendWaiting(): Promise<void> {
    const { sql, post } = this.office;
    sql('DELETE FROM tickets WHERE passed_on AND at < ?').run(Date.now() - KEPT_MS);
    // One that the mail server turns down goes to the end of the line, and holds up no other.
    const next = sql<Ticket>('SELECT id, subject, text FROM tickets WHERE NOT passed_on ORDER BY tries, at LIMIT 1');
    for (let ticket = next.get(); ticket; ticket = next.get()) {
      const pictures = sql<{ jpeg: Buffer }>('SELECT jpeg FROM ticket_pictures WHERE ticket = ?').all(ticket.id);
      const went = await post.toAdmins({ ...ticket, pictures: pictures.map(({ jpeg }) => jpeg) });
      sql('UPDATE tickets SET passed_on = ?, tries = tries + 1 WHERE id = ?').run(Number(went), ticket.id);
      if (!went) return;
    }
  }
}
