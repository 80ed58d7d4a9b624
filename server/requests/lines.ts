/**
 * What somebody has the server hold. All of it hangs on a line, whatever its state: a head or a body still arrives, or was
 * refused and is only heard out; a question waits for its turn; nobody reads the answer; a stream tells of events. So it is
 * lines that count, from their opening to their closing, and neither a path nor a state can be forgotten.
 */
import {
  createServer,
  type IncomingMessage,
  maxHeaderSize,
  type RequestListener,
  type Server,
  type ServerResponse,
} from 'node:http';
import type { Socket } from 'node:net';
import { getHeapStatistics } from 'node:v8';
import type { FastifyInstance } from 'fastify';
import { SECOND } from '../../src/foundation/time/durations';
import { siteOf } from './caller';
import { hasTooManyFields, MOST_FIELDS, refuseFields } from './fields';
import { USUAL_BODY } from './large-bodies';
import { Tally } from './tally';

/** What all lines together may hold. */
const MOST = getHeapStatistics().heap_size_limit / 6;
/** A line with a short question. */
const LEAST = 10 * 1024;
/** Of an answer that is written in parts, what the next ones are made of. */
const NEXT_PARTS = 128 * 1024;
/** No browser or proxy asks again on a line before it was answered there. */
const MOST_WAITING = 4;
/** Whoever has just lost lines may open so many in a second. */
const [OPENED, LOST_MS] = [200, 10 * SECOND];

/** Each line takes one, and without any left nobody gets in. Some are the server's own. */
function filesForLines(): number {
  const { userLimits } = process.report.getReport() as { userLimits?: { open_files?: { soft: unknown } } };
  return (3 / 4) * (Number(userLimits?.open_files?.soft) || Infinity);
}

interface Question {
  request: IncomingMessage;
  response: ServerResponse;
}

/** Node's manual doesn't name it, so it may be gone one day. The last packet of a line that is cut then costs more. */
type Parsed = Socket & { parser?: { onIncoming: () => number } | null };

class Line {
  /** What it held when it was last looked at. */
  weight = 0;
  private now: Question | undefined;
  private readonly waiting: Question[] = [];
  /** What had come on it before. */
  private past = 0;

  /** `least`: what it counts for with a short question. */
  constructor(
    readonly socket: Socket,
    private readonly answer: RequestListener,
    private readonly least: number,
    /** Behind a proxy only the first question tells whose it is. */
    public isOfProxy: boolean,
  ) {}

  /** Who asks on it. Between two questions nobody does, and a proxy's line is its own. */
  get asking(): IncomingMessage | undefined {
    return this.now?.request;
  }

  weigh(): number {
    this.weight = this.holds();
    return this.weight;
  }

  private holds(): number {
    const came = this.socket.bytesRead - this.past;
    const head = Math.min(came, maxHeaderSize);
    if (!this.now) return this.least + head;
    const { request, response } = this.now;
    // What still comes after a refusal or an answer is thrown away.
    const isKept = response.statusCode < 400 && !response.writableFinished;
    // A fast line brings thousands of usual bodies in no time.
    const announced = Math.min(Number(request.headers['content-length'] ?? 0), USUAL_BODY);
    const unread = response.writableLength;
    const next = unread > 0 && !response.writableEnded ? NEXT_PARTS : 0;
    return this.least + (isKept ? Math.max(came, announced) : head) + unread + next;
  }

  /**
   * One after the other: of several answers on a line only the first hears that it has closed, and the others would keep
   * their files open for good.
   */
  ask(question: Question): void {
    if (!this.now || this.now.response.closed) this.begin(question);
    else if (this.waiting.push(question) === MOST_WAITING) this.cut();
  }

  cut(): void {
    // One packet may hold a thousand more questions.
    const { parser } = this.socket as Parsed;
    if (parser) parser.onIncoming = () => 0;
    this.socket.destroy();
  }

  private begin(question: Question): void {
    const { request, response } = question;
    this.now = question;
    const end = () => {
      if (this.now === question) this.now = undefined;
    };
    response.once('close', () => {
      if (this.socket.destroyed) return;
      this.past = this.socket.bytesRead;
      const next = this.waiting.shift();
      if (next) this.begin(next);
      else if (request.complete) end();
      else request.once('close', end);
    });
    this.answer(request, response);
  }
}

/** How much each may hold when all together may hold so much: whoever holds less leaves the rest to the others. */
function fairShare(most: number, held: readonly number[]): number {
  let left = most;
  for (const [place, one] of held.toSorted((a, b) => a - b).entries()) {
    const share = left / (held.length - place);
    if (one > share) return share;
    left -= one;
  }
  return Infinity;
}

export class Lines {
  /** The one that was asked on last is the last. */
  private readonly open = new Map<Socket, Line>();
  private readonly least: number;
  private readonly lost = new Tally(1, LOST_MS);
  private readonly opened = new Tally(OPENED, SECOND);
  private begun = 0;
  private isDue = false;

  constructor(
    private readonly addressOf: (request: IncomingMessage) => string,
    private readonly isProxy: (address: string) => boolean,
    private readonly most = MOST,
  ) {
    this.least = Math.max(LEAST, most / filesForLines());
  }

  serve(answer: RequestListener): Server {
    const ask: RequestListener = (request, response) => {
      const line = this.open.get(request.socket);
      // It may have closed by now.
      if (!line) return;
      if (line.isOfProxy && this.isTooMuch(this.addressOf(request))) return line.cut();
      line.isOfProxy = false;
      if (hasTooManyFields(request)) return refuseFields(response);
      this.open.delete(line.socket);
      this.open.set(line.socket, line);
      line.ask({ request, response });
      this.begin(line.weigh());
    };
    const server = createServer(ask).on('checkExpectation', ask);
    server.maxHeadersCount = MOST_FIELDS + 1;
    server.on('connection', (socket) => {
      const address = socket.remoteAddress ?? '';
      const isOfProxy = this.isProxy(address);
      if (!isOfProxy && this.isTooMuch(address)) return void socket.destroy();
      const line = new Line(socket, answer, this.least, isOfProxy);
      this.open.set(socket, line);
      socket.once('close', () => this.open.delete(socket));
      this.begin(line.weigh());
    });
    const timer = setInterval(() => this.look(), SECOND).unref();
    return server.once('close', () => clearInterval(timer));
  }

  /**
   * He opens anew at once what was cut, and everybody else's new lines stand behind his. So most of them are closed unheard.
   * His neighbours keep those that they use: fewer of them are cut for new ones.
   */
  private isTooMuch(address: string): boolean {
    const site = siteOf(address);
    if (!this.lost.isFull(site)) return false;
    if (this.opened.isFull(site)) return true;
    this.opened.add(site);
    return false;
  }

  /** What is sent in one piece is there at once. */
  countAnswers(server: FastifyInstance): void {
    server.addHook('onSend', async (_request, _reply, payload) => {
      if (typeof payload === 'string' || Buffer.isBuffer(payload)) this.begin(payload.length);
    });
  }

  /** There may be thousands of lines, so they are looked at once a second, and whenever much has newly begun. */
  private begin(bytes: number): void {
    this.begun += bytes;
    if (this.isDue || this.begun < this.most / 8) return;
    this.isDue = true;
    setImmediate(() => this.look());
  }

  /** Whoever holds most loses his oldest lines, so that a neighbour behind the same address still gets a new one. */
  private look(): void {
    this.begun = 0;
    this.isDue = false;
    let sum = 0;
    for (const line of this.open.values()) sum += line.weigh();
    if (sum <= this.most) return;

    const guests = new Map<string, { lines: Line[]; sum: number }>();
    for (const line of this.open.values()) {
      const address = siteOf(line.asking ? this.addressOf(line.asking) : line.socket.remoteAddress);
      const guest = guests.get(address) ?? { lines: [], sum: 0 };
      guests.set(address, guest);
      guest.lines.push(line);
      guest.sum += line.weight;
    }
    const left = (7 / 8) * this.most;
    const sums = [...guests.values()].map((guest) => guest.sum);
    const share = fairShare(left, sums);
    // A single line may be somebody's whole upload, which goes last. The oldest of these are nearly done.
    const byLines = [...guests].toReversed().toSorted(([, a], [, b]) => b.lines.length - a.lines.length);
    for (const [address, guest] of byLines) {
      if (guest.sum <= share || sum <= left) continue;
      this.lost.forget(address);
      this.lost.add(address);
      for (const line of guest.lines) {
        if (guest.sum <= share || sum <= left) break;
        guest.sum -= line.weight;
        sum -= line.weight;
        line.cut();
      }
    }
  }
}
