/**
 * Simulates an attacker who keeps thousands of requests open from one address: some stop within their headers or body,
 * others leave the response unread. Connections that the server closes are replaced. The script runs in a process of
 * its own.
 */
import { METHODS } from 'node:http';
import { connect } from 'node:net';
import { createSeededRandomSource } from '../../server/simulated/random';

const [, , address = '', token = '', lines = '0', ...files] = process.argv;
const { hostname, port } = new URL(address);
/**
 * How many connections are opened at once, the pause after each such group, and the pause before a closed connection is
 * replaced.
 */
const [AT_ONCE, PAUSE_MS, AGAIN_MS] = [50, 10, 200];

const random = createSeededRandomSource('hoarder');
const pickOne = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)] as T;
const names = Array.from({ length: 3500 }, (_, place) => place.toString(36));
const paths = ['/v1/auth/prelogin', '/v1/health', '/v1/sync/backup', '/v1/nothing', '/%zz', '/'];
/** Paths that are requested in order to leave most of the response unread. The first one is an event stream. */
const answers = ['/v1/sync/events', '/v1/sync/backup', ...files];
/**
 * Additions that make the start of a request nearly as large as the server accepts. Each pair contains a query string
 * and further headers, and one of the two is empty.
 */
const heads = [
  [`?${'a'.repeat(15_000)}`, ''],
  [`?${names.join('&')}`, ''],
  ['', `X-Long: ${'a'.repeat(15_000)}\r\n`],
  ['', `${names.slice(0, 900).join(':\r\n')}:\r\n`],
];
const long = (bytes: number) => `Content-Length: ${bytes}\r\n`;
/** Incomplete request bodies: the headers that announce a body, and how many of its bytes are sent. */
const bodies: [string, number][] = [
  [long(1000), 1],
  [long(250_000), 1],
  [long(250_000), 249_999],
  [long(300_000), 1],
  [long(5e6), 70_000],
  [`Expect: 100-continue\r\n${long(300_000)}`, 0],
  [`Expect: more\r\n${long(1000)}`, 1],
  ['Transfer-Encoding: chunked\r\n', 0],
  [`Connection: Upgrade\r\nUpgrade: websocket\r\n${long(1000)}`, 1],
];
const body = Buffer.alloc(250_000, '"');
const commonHeaders = `Host: x\r\nX-Forwarded-For: 203.0.113.9\r\nAuthorization: Bearer ${token}\r\n`;

function createRequest(): Buffer {
  // Only 3% of the requests are complete, because the server has to produce a whole response for each of them.
  if (random() < 0.03) return Buffer.from(`GET ${pickOne(answers)} HTTP/1.1\r\n${commonHeaders}\r\n`);
  const [[query = '', more = ''], [said, bytes]] = [pickOne(heads), pickOne(bodies)];
  const head = `${pickOne(METHODS)} ${pickOne(paths)}${query} HTTP/1.1\r\n${commonHeaders}Content-Type: application/json\r\n${more}${said}\r\n`;
  // Some requests are cut off within their headers.
  if (random() < 0.1) return Buffer.from(head.slice(0, random() * head.length));
  return Buffer.concat([Buffer.from(head), body.subarray(0, bytes)]);
}

function keepRequestOpen(): void {
  const socket = connect(Number(port), hostname, () => void socket.write(createRequest())).on('error', () => {});
  socket.once('data', () => socket.pause());
  socket.once('close', () => setTimeout(keepRequestOpen, AGAIN_MS));
}

process.on('disconnect', () => process.exit());
for (let line = 0; line < Number(lines); line++) {
  keepRequestOpen();
  if (line % AT_ONCE === 0) await new Promise((done) => setTimeout(done, PAUSE_MS));
}
