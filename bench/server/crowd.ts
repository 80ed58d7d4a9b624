/**
 * A stranger with many lines, all of which ask one path in one way, as he is told. Behind a proxy, which keeps few lines open: for
 * the others' questions it opens new ones.
 */
import { Agent, type IncomingMessage, request } from 'node:http';

export interface AttackPlan {
  lines: number;
  method: string;
  /** Each asks the next of these. */
  paths: string[];
  /** Each line sends the next of them. */
  bodies?: string[];
  token?: string;
  /** The last byte of all comes in one moment. */
  together?: boolean;
  /** He reads no answer. */
  unread?: boolean;
  /** So long after its answer a line asks the next of the paths. */
  againMs?: number;
}

const [, , address = ''] = process.argv;
const KEPT_LINES = 32;
/** What is counted by the second is counted for each network, of which a subscriber of IPv6 has many. */
const OF_ONE_NETWORK = 100;
/** So long he waits for lines that aren't taken. */
const SENDING_MS = 500;
/**
 * Within one machine a line has no end, and long answers would only show how fast the system copies. His bring so much in so long,
 * which is some 200 Mbit in a second.
 */
const [PARTS, PARTS_MS, PART_BYTES] = [4, 10, 60_000];

const longAnswers: IncomingMessage[] = [];
setInterval(() => longAnswers.splice(0, PARTS).forEach((answer) => answer.resume()), PARTS_MS);

function read(answer: IncomingMessage): void {
  answer.on('data', (part: Buffer) => {
    if (part.length < PART_BYTES) return;
    answer.pause();
    longAnswers.push(answer);
  });
}

let agent = new Agent();
let networks = 0;

async function obey({ lines, method, paths, bodies, token, together, unread, againMs }: AttackPlan): Promise<void> {
  agent.destroy();
  const own = new Agent({ keepAlive: true, maxFreeSockets: KEPT_LINES });
  agent = own;
  const network = (networks += Math.ceil(lines / OF_ONE_NETWORK));
  const ask = (line: number, turn = line): (() => void) => {
    const body = Buffer.from(bodies?.[line % bodies.length] ?? '');
    const headers = {
      'x-forwarded-for': `2001:db8:1:${(network - (unread ? Math.floor(line / OF_ONE_NETWORK) : 0)).toString(16)}::1`,
      ...(token && { authorization: `Bearer ${token}` }),
      ...(bodies && { 'content-type': 'application/json', 'content-length': body.length }),
    };
    const again = (): void => {
      if (againMs === undefined || agent !== own) return;
      setTimeout(() => agent === own && ask(line, turn + lines)(), againMs);
    };
    const asking = request(address + paths[turn % paths.length], { method, agent: own, headers }, (answer) => {
      if (unread) return;
      read(answer);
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
process.on('message', (order: AttackPlan) => void obey(order).then(() => process.send?.('begun')));
process.send?.('ready');
