/** Event streams (server-sent events) that inform devices of new revisions of the cloud copy. */
import type { OutgoingHttpHeaders, ServerResponse } from 'node:http';
import type { FastifyReply } from 'fastify';
import { createEventLoopYielder } from '../database/event-loop-yielder';
import type { Session } from '../sessions/session-store';
import type { CloudCopyRevision } from './cloud-copy-store';

/**
 * The maximum number of open streams per session; beyond it, the oldest stream is closed. A device needs only one, and
 * further ones are usually broken connections that the server hasn't noticed.
 */
const MAX_STREAMS_PER_SESSION = 3;
const PING = ': ping\n\n';

interface EventStream {
  session: string;
  response: ServerResponse;
}

function formatEvent({ rev, at, size }: CloudCopyRevision): string {
  return `event: backup\ndata: ${JSON.stringify({ rev, at, size })}\n\n`;
}

function write({ response }: EventStream, text: string): void {
  if (!response.writableEnded) response.write(text);
}

export class CloudCopyEventStreams {
  /** The open streams of each account, the oldest first. */
  private readonly streamsByAccount = new Map<string, Set<EventStream>>();

  /** Opens a stream. `missed` is a newer revision that the device doesn't have yet; it is sent first. */
  open(session: Session, reply: FastifyReply, missed: CloudCopyRevision | null): void {
    reply.hijack();
    if (reply.raw.destroyed) return;
    const stream = { session: session.id, response: reply.raw };
    stream.response.writeHead(200, {
      ...(reply.getHeaders() as OutgoingHttpHeaders),
      'content-type': 'text/event-stream; charset=utf-8',
      // `no-transform` and `x-accel-buffering` prevent proxies from compressing or buffering the stream.
      'cache-control': 'no-store, no-transform',
      'x-accel-buffering': 'no',
      connection: 'close',
    });
    write(stream, missed ? formatEvent(missed) : PING);

    const accountStreams = this.streamsByAccount.get(session.account) ?? new Set<EventStream>();
    this.streamsByAccount.set(session.account, accountStreams.add(stream));
    stream.response.once('close', () => {
      accountStreams.delete(stream);
      if (accountStreams.size === 0) this.streamsByAccount.delete(session.account);
    });
    for (const oldStream of this.listBySession(session).slice(0, -MAX_STREAMS_PER_SESSION))
      oldStream.response.destroy();
  }

  notify(account: string, revision: CloudCopyRevision): void {
    for (const stream of this.streamsByAccount.get(account) ?? []) write(stream, formatEvent(revision));
  }

  closeSession(session: Session): void {
    for (const { response } of this.listBySession(session)) response.end();
  }

  async ping(): Promise<void> {
    const yieldToOthers = createEventLoopYielder();
    for (const stream of this.listAll()) {
      write(stream, PING);
      await yieldToOthers();
    }
  }

  closeAll(): void {
    for (const { response } of this.listAll()) response.end();
  }

  private listAll(): EventStream[] {
    return [...this.streamsByAccount.values()].flatMap((lines) => [...lines]);
  }

  private listBySession({ id, account }: Session): EventStream[] {
    return [...(this.streamsByAccount.get(account) ?? [])].filter(({ session }) => session === id);
  }
}
