/*
 * Sends requests over real connections to a test server and checks that the status, the
 * `Connection` header and the fate of the socket agree. After each refusal a second request goes
 * through the same agent, which shows whether the connection can still be used. For the row with
 * status 403, `fill` first keeps slow uploads under way until one is refused.
 */
import { once } from 'node:events';
import { Agent, type ClientRequest, type IncomingMessage, request, type RequestOptions } from 'node:http';
import { text } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { startTestServer } from '../../accounts/fixture';

const LARGE = Buffer.alloc(300_000, ' ');
const headers = { 'Content-Type': 'application/json', 'Content-Length': LARGE.length };
const TICKET = { method: 'POST', path: '/v1/support/tickets', headers };
const LENGTHLESS = { 'Transfer-Encoding': 'chunked' };

/** Starts large uploads from one IP address until the server refuses a further one. */
async function fill(hostname: string, port: string): Promise<void> {
  // 5000 bytes each 50 ms are 100 kB a second, so an upload of 1e6 bytes would take ten seconds
  // and stays unfinished meanwhile.
  const piece = Buffer.alloc(5000, ' ');
  const coming = new Set<ClientRequest>();
  const timer = setInterval(() => coming.forEach((other) => void other.write(piece)), 50);
  // The old error listeners have to go before `destroy`, or each cancelled upload would start
  // another. The empty one stays because Node throws an error that nobody listens for.
  onTestFinished(() => {
    clearInterval(timer);
    for (const other of coming)
      other
        .removeAllListeners('error')
        .on('error', () => {})
        .destroy();
  });
  // None of the bodies is complete yet, so the first response is taken as the refusal.
  await new Promise((refused) => {
    const send = (): void => {
      const other = request({ hostname, port, ...TICKET, headers: { ...headers, 'Content-Length': 1e6 } });
      coming.add(other);
      // On a busy machine an upload can seem to have stopped. The server then cancels it for another one, and it is
      // started again.
      other.on('response', refused).on('error', () => coming.delete(other) && send());
    };
    for (let one = 0; one < 17; one++) send();
  });
  await sleep(300);
}

test.each<[string, number, 'close' | 'keep-alive', RequestOptions, (string | Buffer)?]>([
  ['a body without its length', 411, 'close', { ...TICKET, headers: LENGTHLESS }, '{}'],
  ['a head that is too long', 431, 'close', { headers: { 'X-Long': 'a'.repeat(20_000) } }],
  ['no HTTP', 400, 'close', { method: 'GRAB' }],
  ['too many fields', 400, 'close', { path: `/v1/health?${'a&'.repeat(200)}` }],
  ['a body that is too long', 413, 'close', { ...TICKET, path: '/v1/auth/login' }, LARGE],
  ['a large body too many', 403, 'close', TICKET],
  ['a body that means nothing', 400, 'close', { ...TICKET, headers: { ...headers, 'Content-Length': 1 } }, '{'],
  ['a large body without an account', 401, 'keep-alive', { ...TICKET, path: '/v1/voice/ideas' }, LARGE],
  ['a path that isn’t there', 404, 'keep-alive', { path: '/v1/nowhere' }],
  ['the headers of none', 404, 'keep-alive', { path: '/v1/nowhere', method: 'HEAD' }],
])(
  '%s: %i. The response says whether the connection is closed, so that a proxy sends no other request on it',
  async (...row) => {
    const [, status, connection, question, body] = row;
    const { hostname, port } = new URL((await startTestServer()).address);
    // With a single socket that is kept alive, the second request has to use the same connection
    // if it is still open.
    const agent = new Agent({ keepAlive: true, maxSockets: 1 });
    onTestFinished(() => agent.destroy());
    const ask = async (asked: RequestOptions, sent?: string | Buffer) => {
      // The server may close the connection while the body is still being sent. An error after the
      // response would otherwise end the test run.
      const asking = request({ hostname, port, agent, ...asked })
        .on('error', () => {})
        .end(sent);
      // Rejects if an error comes before any response, and `askUntilRefused` then tries again.
      const [answer] = (await once(asking, 'response')) as [IncomingMessage];
      const { socket } = answer;
      // The agent gets the socket back for the next request only once the response is read to its
      // end.
      await text(answer);
      // Leaves time for the server's closing to arrive here before `destroyed` is read.
      await sleep(50);
      return { status: answer.statusCode, connection: answer.headers.connection, socket, isOpen: !socket.destroyed };
    };
    // On a busy machine one of the uploads may have been cancelled, so that the server accepts this one at first and
    // cancels it later without a response.
    const askUntilRefused = (): ReturnType<typeof ask> => ask(question, body).catch(askUntilRefused);
    if (status === 403) await fill(hostname, port);
    const refused = await (status === 403 ? askUntilRefused() : ask(question, body));
    expect(refused).toMatchObject({ status, connection, isOpen: connection !== 'close' });
    const next = await ask({ path: '/v1/health' });
    // After `keep-alive` both requests must have had the same socket, after `close` two different
    // ones.
    expect([next.status, next.socket === refused.socket]).toEqual([200, refused.isOpen]);
  },
);
