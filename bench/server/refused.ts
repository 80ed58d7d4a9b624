/**
 * Simulates an attacker with many connections, who sends requests that the server must refuse, and ordinary ones
 * between them. The attacker often disconnects before the response. The script runs in a process of its own.
 */
import { once } from 'node:events';
import { connect, type Socket } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { createSeededRandomSource } from '../../server/simulated/random';

const [, , address = '', lines = '0'] = process.argv;
const { host, hostname, port } = new URL(address);
/**
 * The longest time after which the attacker disconnects without a response, how long a connection stays open after a
 * response, and the pause before the next request.
 */
const [SOON_MS, STANDING_MS, AGAIN_MS] = [10, 500, 20];
/** The size of a request body in bytes, just above the 256 KB from which the server limits large bodies. */
const LARGE = 270_000;
/**
 * The size of a request body, and the size and interval of the parts in which it is sent. While four such bodies
 * arrive, the server accepts no other large support message from their address.
 */
const [FILLING, PART, PART_MS] = [4 << 20, 15_000, 100];

const random = createSeededRandomSource('refused');
const commonHeaders = `Host: ${host}\r\nX-Forwarded-For: 203.0.113.9\r\nContent-Type: application/json\r\n`;
const message = `POST /v1/support/tickets HTTP/1.1\r\n${commonHeaders}`;
const long = (bytes: number) => `${message}Content-Length: ${bytes}\r\n\r\n`;

const REFUSED_REQUESTS = [
  {
    name: 'a body without its length',
    question: `${message}Transfer-Encoding: chunked\r\n\r\n2\r\n{}\r\n0\r\n\r\n`,
    status: 411,
  },
  {
    name: 'a head above 16 KB',
    question: `GET /v1/health HTTP/1.1\r\n${commonHeaders}Long: ${'a'.repeat(17_000)}\r\n\r\n`,
    status: 431,
  },
  { name: 'a large body too many', question: long(LARGE) + ' '.repeat(LARGE), status: 403 },
  {
    name: 'a question that waits for a word',
    question: `GET /v1/health HTTP/1.1\r\n${commonHeaders}Expect: 100-continue\r\n\r\n`,
    status: 200,
  },
  { name: 'what everybody asks', question: `GET /v1/health HTTP/1.1\r\n${commonHeaders}\r\n`, status: 200 },
].map((way) => ({ ...way, asMeant: 0, otherwise: 0, hungUpOn: 0 }));
type RefusedRequest = (typeof REFUSED_REQUESTS)[number];

/**
 * Returns why this attack wasn't a valid test, or an empty text if it was. For each kind of request, most responses
 * must have the expected status, and the attacker must have disconnected early at least once.
 */
function findWeakness(): string {
  const weak = REFUSED_REQUESTS.find(({ asMeant, otherwise, hungUpOn }) => asMeant <= otherwise || hungUpOn === 0);
  if (!weak) return '';
  const { name, asMeant, otherwise, hungUpOn } = weak;
  return `${name}: ${asMeant} answers as meant, ${otherwise} others, ${hungUpOn} hung up on`;
}

function send(question: string): Socket {
  const socket = connect(Number(port), hostname).on('error', () => {});
  socket.write(question);
  return socket;
}

async function ask(way: RefusedRequest): Promise<void> {
  const socket = send(way.question);
  if (random() < 0.5) {
    await pause(random() * SOON_MS);
    if (socket.bytesRead === 0) way.hungUpOn++;
    socket.destroy();
    return;
  }
  const [answer] = await Promise.race([once(socket, 'data'), once(socket, 'close')]).catch(() => []);
  way[String(answer).startsWith(`HTTP/1.1 ${way.status}`) ? 'asMeant' : 'otherwise']++;
  setTimeout(() => socket.destroy(), STANDING_MS);
}

function useUpMessageSpace(): void {
  const socket = send(long(FILLING));
  const timer = setInterval(() => socket.write(' '.repeat(PART)), PART_MS);
  socket.once('data', () => socket.destroy());
  socket.once('close', () => {
    clearInterval(timer);
    setTimeout(useUpMessageSpace, AGAIN_MS);
  });
}

async function sendRequests(turn: number): Promise<void> {
  for (; ; turn++) {
    const way = REFUSED_REQUESTS[turn % REFUSED_REQUESTS.length];
    if (way) await ask(way);
    await pause(AGAIN_MS);
  }
}

process.on('disconnect', () => process.exit());
process.on('message', () => process.send?.(findWeakness()));
for (let place = 0; place < 4; place++) useUpMessageSpace();
for (let line = 0; line < Number(lines); line++) void sendRequests(line);
