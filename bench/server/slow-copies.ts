/**
 * Simulates an attacker who slowly uploads large copies of a diary from many addresses, with another account at each.
 * Uploads that the server cancels are started again.
 */
import { connect } from 'node:net';

const [, , address = '', ...tokens] = process.argv;
const { host, hostname, port } = new URL(address);
const [SIZE, PART, PART_MS, AGAIN_MS] = [30_000_000, 60_000, 100, 200];

const part = Buffer.alloc(PART, 'A');
let cut = 0;

function uploadSlowly(token: string, place: number): void {
  const socket = connect(Number(port), hostname).on('error', () => {});
  const who = `Host: ${host}\r\nX-Forwarded-For: 192.0.2.${place}\r\nAuthorization: Bearer ${token}\r\n`;
  const body = `Content-Type: application/json\r\nContent-Length: ${SIZE}\r\n\r\n{"baseRev":0,"data":"`;
  socket.write(`PUT /v1/sync/backup HTTP/1.1\r\n${who}${body}`);
  let left = SIZE;
  const timer = setInterval(() => (left -= PART) > 0 && socket.write(part), PART_MS);
  // The upload is never completed, so any response means that the server has refused it.
  socket.once('data', () => socket.destroy());
  socket.once('close', () => {
    cut++;
    clearInterval(timer);
    setTimeout(() => uploadSlowly(token, place), AGAIN_MS);
  });
}

process.on('disconnect', () => process.exit());
process.on('message', () => process.send?.(cut === 0 ? 'all copies had room' : ''));
for (const [place, token] of tokens.entries()) uploadSlowly(token, place);
