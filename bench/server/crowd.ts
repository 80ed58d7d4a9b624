/**
 * An attacker with many connections that all send the same kind of request to one path. The script runs in a process of
 * its own and gets its orders as messages. Like a reverse proxy, the attacker keeps only a few idle connections.
 */
import { Agent, type IncomingMessage, request } from 'node:http';

export interface AttackPlan {
  lines: number;
  method: string;
  /** Each request uses the next of these paths. */
  paths: string[];
  /** Each connection sends the next of these bodies. */
  bodies?: string[];
  token?: string;
  /**
   * Whether to wait until the connections are open before the last byte of all bodies is sent, so that all requests end
   * at the same moment.
   */
  together?: boolean;
  /** Whether the attacker leaves the responses unread. */
  unread?: boolean;
  /**
   * Milliseconds between the end of a request and the next one that replaces it. If this is missing, no further
   * requests follow.
   */
  againMs?: number;
}

const [, , address = ''] = process.argv;
const MAX_IDLE_CONNECTIONS = 32;
/**
 * If responses are left unread, this many connections share one client network. The server's rate limits per second
 * apply to each network, and an attacker with IPv6 has many networks.
 */
const CONNECTIONS_PER_NETWORK = 100;
/**
 * How long to wait for connections that the server hasn't accepted yet, before the last bytes of the requests are sent.
 */
const SENDING_MS = 500;
/**
 * Long responses are read at about 200 Mbit per second, because connections within one machine are unrealistically
 * fast.
 */
const [PARTS, PARTS_MS, PART_BYTES] = [4, 10, 60_000];

const longAnswers: IncomingMessage[] = [];
setInterval(() => longAnswers.splice(0, PARTS).forEach((answer) => answer.resume()), PARTS_MS);

function readSlowly(answer: IncomingMessage): void {
  answer.on('data', (part: Buffer) => {
    if (part.length < PART_BYTES) return;
    answer.pause();
    longAnswers.push(answer);
  });
}

let agent = new Agent();
let networks = 0;

async function attack({ lines, method, paths, bodies, token, together, unread, againMs }: AttackPlan): Promise<void> {
  agent.destroy();
  const own = new Agent({ keepAlive: true, maxFreeSockets: MAX_IDLE_CONNECTIONS });
  agent = own;
  const network = (networks += Math.ceil(lines / CONNECTIONS_PER_NETWORK));
  const ask = (line: number, turn = line): (() => void) => {
    const body = Buffer.from(bodies?.[line % bodies.length] ?? '');
    const headers = {
      'x-forwarded-for': `2001:db8:1:${(network - (unread ? Math.floor(line / CONNECTIONS_PER_NETWORK) : 0)).toString(16)}::1`,
      ...(token && { authorization: `Bearer ${token}` }),
      ...(bodies && { 'content-type': 'application/json', 'content-length': body.length }),
    };
    const again = (): void => {
      if (againMs === undefined || agent !== own) return;
      setTimeout(() => agent === own && ask(line, turn + lines)(), againMs);
    };
    const asking = request(address + paths[turn % paths.length], { method, agent: own, headers }, (answer) => {
      if (unread) return;
      readSlowly(answer);
      answer.once('close', again);
    });
    asking.on('error', again);
    if (!bodies) return () => void asking.end();
    asking.write(body.subarray(0, -1));
    return () => void asking.end(body.subarray(-1));
  };
  const ends = Array.from({ length: lines }, (_, line) => ask(line));
  if (together) await new Promise((sent) => setTimeout(sent, SENDING_MS));
  for (const end of ends) end();
}

process.on('disconnect', () => process.exit());
process.on('message', (order: AttackPlan) => void attack(order).then(() => process.send?.('begun')));
process.send?.('ready');
