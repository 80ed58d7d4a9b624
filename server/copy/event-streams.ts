/** Event streams (server-sent events) that inform devices of new revisions of the cloud copy. */
import type { OutgoingHttpHeaders, ServerResponse } from 'node:http';
import type { FastifyReply } from 'fastify';
import { createYielder } from '../database/yielder';
import type { Session } from '../sessions/session-store';
import type { CloudCopyRevision } from './cloud-copy-store';

/** A device needs one stream. Further ones are usually connections that have broken without the server noticing. */
const MOST_OF_SESSION = 3;
const PING = ': ping\n\n';

interface Line {
  session: string;
  response: ServerResponse;
}

function eventOf({ rev, at, size }: CloudCopyRevision): string {
  return `event: backup\ndata: ${JSON.stringify({ rev, at, size })}\n\n`;
}

function write({ response }: Line, text: string): void {
  if (!response.writableEnded) response.write(text);
}

export class RevisionEventStreams {
  /** The open streams of each account, the oldest first. */
  private readonly lines = new Map<string, Set<Line>>();

  /** Opens a stream. `missed` is a newer revision that the device doesn't have yet; it is sent first. */
  open(session: Session, reply: FastifyReply, missed: CloudCopyRevision | null): void {
    reply.hijack();
    if (reply.raw.destroyed) return;
    const stream = { session: session.id, response: reply.raw };
    stream.response.writeHead(200, {
      ...(reply.getHeaders() as OutgoingHttpHeaders),
      'content-type': 'text/event-stream; charset=utf-8',
      // Prevents proxies from buffering or compressing the stream.
      'cache-control': 'no-store, no-transform',
      'x-accel-buffering': 'no',
      connection: 'close',
    });
    write(stream, missed ? eventOf(missed) : PING);

    const accountStreams = this.lines.get(session.account) ?? new Set<Line>();
    this.lines.set(session.account, accountStreams.add(stream));
    stream.response.once('close', () => {
      accountStreams.delete(stream);
      if (accountStreams.size === 0) this.lines.delete(session.account);
    });
    for (const oldStream of this.ofSession(session).slice(0, -MOST_OF_SESSION)) oldStream.response.destroy();
  }

  tell(account: string, revision: CloudCopyRevision): void {
    for (const stream of this.lines.get(account) ?? []) write(stream, eventOf(revision));
  }

  end(session: Session): void {
    for (const { response } of this.ofSession(session)) response.end();
  }

  async ping(): Promise<void> {
    const yieldToOthers = createYielder();
    for (const stream of this.all()) {
      write(stream, PING);
      await yieldToOthers();
    }
  }

  endAll(): void {
    for (const { response } of this.all()) response.end();
  }

  private all(): Line[] {
    return [...this.lines.values()].flatMap((lines) => [...lines]);
  }

  private ofSession({ id, account }: Session): Line[] {
    return [...(this.lines.get(account) ?? [])].filter(({ session }) => session === id);
  }
}
