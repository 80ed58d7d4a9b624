/**
 * What stands before a server that somebody runs for others, as Caddy or nginx do. It keeps its lines to the server, and hands a free
 * one to whoever asks next. When a line dies under a question that writes, nobody may ask that again: its asker is told 502.
 */
import { Agent, type ClientRequest, createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Transform } from 'node:stream';

const [, , server = ''] = process.argv;
/** It takes longer ones than the server does. */
const LONGEST_HEAD = 64 * 1024;
const KEPT_LINES = 32;
const KEPT_MS = 120_000;
/** Whoever hangs up so soon after "100 Continue" has gone when it is passed on, and that ends Caddy 2.6. */
const WORD_MS = 5;
/** So long it waits for the rest of a question that has its answer already, before it gives the line up. */
const REST_MS = 50;

/** Within one machine a line has no end. A device's brings so many bytes in a millisecond, and a copy takes it some seconds. */
const PACE = 2000;

const atPaceOfDevice = () =>
  new Transform({
    transform: (part: Buffer, _, done) => void setTimeout(() => done(null, part), part.length / PACE),
  });

class Lines extends Agent {
  /** For a moment between two questions Node hears no error of a line, and such a one would end the process. */
  override createConnection(...options: Parameters<Agent['createConnection']>) {
    return super.createConnection(...options)?.on('error', () => {});
  }
}

const lines = new Lines({ keepAlive: true, maxFreeSockets: KEPT_LINES });

function pass(asked: IncomingMessage, reply: ServerResponse): void {
  const { method, url, headers, socket } = asked;
  // All in a bench come from this machine, and say whose address they play.
  const forwarded = `${headers['x-forwarded-for']}, ${socket.remoteAddress}`;
  const passed = { ...headers, 'x-forwarded-for': forwarded, connection: 'keep-alive' };
  let asking: ClientRequest;

  const ask = (): void => {
    asking = request(server + url, { method, agent: lines, headers: passed }, (answer) => {
      reply.writeHead(answer.statusCode ?? 502, { ...answer.headers, connection: 'keep-alive' });
      answer.pipe(reply);
      answer.once('error', () => reply.destroy());
    });
    asking.once('continue', () =>
      setTimeout(() => reply.destroyed && !reply.writableFinished && process.exit(1), WORD_MS),
    );
    asking.once('error', () => {
      if (reply.headersSent || reply.destroyed) return;
      if (method === 'GET' && asking.reusedSocket) return ask();
      reply.writeHead(502).end();
      // Else what still comes of it would stand before the next question on the asker's line.
      asked.unpipe().resume();
    });
    asked.pipe(atPaceOfDevice()).pipe(asking);
  };

  reply.once('close', () => {
    if (reply.writableFinished) setTimeout(() => asking.destroy(), REST_MS);
    else asking.destroy();
  });
  ask();
}

const proxy = createServer({ maxHeaderSize: LONGEST_HEAD, keepAliveTimeout: KEPT_MS }, pass).on('checkContinue', pass);
process.on('disconnect', () => process.exit());
proxy.listen(0, '127.0.0.1', 4096, () => {
  process.send?.(`http://127.0.0.1:${(proxy.address() as AddressInfo).port}`);
});
