/**
 * Simulates ordinary users, each with an address and an account of their own, and counts the server's missing and wrong
 * responses.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { MINUTE } from '../../src/foundation/time/durations';

/**
 * The pause between two requests of a user. It keeps each user far below the server's rate limits, which
 * `docs/server.md` lists.
 */
const PAUSE_MS = 500;
/** A request without a response after this time counts as failed. */
const TIMEOUT_MS = MINUTE;
/** The smallest and the largest copy of a diary that a user uploads, in characters. Most users have a small one. */
const [SMALLEST_COPY, LARGEST_COPY] = [20_000, 6_000_000];
const RULE = { id: 'one', type: 'price', sym: 'BTCUSDT', cond: 'above', repeat: 'once' };

/** Sends the requests of all users and collects the results. */
class RequestResults {
  asked = 0;
  failed = 0;
  slowest = 0;
  /** How often each fault occurred. The key names the request and what was wrong with its response. */
  readonly faults = new Map<string, number>();

  /**
   * `clock` returns a time in milliseconds and is read before and after each request. It may count the server's
   * processor time instead of real time.
   */
  constructor(
    private readonly address: string,
    private readonly clock: () => number,
  ) {}

  /**
   * Sends a request such as "GET /health" and returns the parsed response. Counts a fault and returns undefined if
   * there is no response, if its status is an error, or if `isRight` rejects it.
   */
  async sendRequest<T>(question: string, headers: HeadersInit, isRight: (answer: T) => boolean, sent?: object) {
    const [method = '', path = ''] = question.split(' ');
    const body = sent ? JSON.stringify(sent) : null;
    const signal = AbortSignal.timeout(TIMEOUT_MS);
    const began = this.clock();
    this.asked++;
    try {
      const told = await fetch(`${this.address}/v1${path}`, { method, headers, body, signal });
      const text = await told.text();
      this.slowest = Math.max(this.slowest, this.clock() - began);
      if (!told.ok) throw new Error(`${told.status} ${text}`);
      const answer = JSON.parse(text) as T;
      if (isRight(answer)) return answer;
      throw new Error('not what it should be');
    } catch (error) {
      const { message, cause = message } = error as Error;
      this.failed++;
      this.fail(`${question}: ${String(cause)}`);
      return undefined;
    }
  }

  /**
   * Keeps an event stream open until `signal` is aborted. A stream that ends earlier counts as a fault and is opened
   * again.
   */
  async keepStreamOpen(headers: HeadersInit, signal: AbortSignal): Promise<void> {
    while (!signal.aborted) {
      try {
        const told = await fetch(`${this.address}/v1/sync/events`, { headers, signal });
        for await (const _ of told.body ?? []);
      } catch {}
      if (!signal.aborted) this.fail('GET /sync/events: cut');
      await sleep(PAUSE_MS);
    }
  }

  private fail(fault: string): void {
    this.faults.set(fault, (this.faults.get(fault) ?? 0) + 1);
  }
}

interface Copy {
  rev: number;
  data: string;
}

class OrdinaryUser {
  private readonly headers: HeadersInit;
  /**
   * The user's last upload, if the server has confirmed it. Undefined after a failed upload, because the server may
   * have stored it or not.
   */
  private copy: Copy | undefined;
  private post = 0;
  private turn = 0;

  constructor(
    private readonly heard: RequestResults,
    token: string,
    private readonly place: number,
    private readonly copySize: number,
  ) {
    this.headers = {
      authorization: `Bearer ${token}`,
      'content-type': 'application/json',
      'x-forwarded-for': `198.51.100.${place}`,
    };
  }

  async run(isOver: () => boolean): Promise<void> {
    const day = [
      () => this.sendRequest('GET /health'),
      () => this.upload(),
      () => this.findCopy(),
      () =>
        this.sendRequest<{ candles: unknown[] }>(
          'GET /candles?s=BTCUSDT&tf=1m&limit=5',
          ({ candles }) => candles.length > 0,
        ),
      () => this.sendRequest('PUT /alerts', () => true, { rules: [{ ...RULE, value: 1e6 + this.turn }] }),
      () => this.readFeed(),
      () => this.react(),
    ];
    const over = new AbortController();
    const listening = this.heard.keepStreamOpen(this.headers, over.signal);
    for (; !isOver(); this.turn++) {
      await day[(this.turn + this.place) % day.length]?.();
      await sleep(PAUSE_MS);
    }
    await this.findCopy();
    over.abort();
    await listening;
  }

  private sendRequest<T>(question: string, isRight: (answer: T) => boolean = () => true, sent?: object) {
    return this.heard.sendRequest(question, this.headers, isRight, sent);
  }

  private async upload(): Promise<void> {
    const { copy: known, place, turn } = this;
    const isKnown = ({ backup }: { backup: Copy | null }) => !known || known.rev === backup?.rev;
    const me = await this.sendRequest('GET /me', isKnown);
    if (!me) return;
    const baseRev = me.backup?.rev ?? 0;
    const data = `${place}A${turn}`.padEnd(this.copySize, 'A');
    const stored = await this.sendRequest<Copy>('PUT /sync/backup', ({ rev }) => rev > baseRev, { data, baseRev });
    this.copy = stored && { rev: stored.rev, data };
  }

  private async findCopy(): Promise<void> {
    const { copy } = this;
    if (copy)
      await this.sendRequest<Copy>('GET /sync/backup', ({ rev, data }) => rev === copy.rev && data === copy.data);
  }

  private async readFeed(): Promise<void> {
    const feed = await this.sendRequest<{ items: { id: number }[] }>(
      'GET /voice/community',
      ({ items }) => items.length > 0,
    );
    this.post = feed?.items[0]?.id ?? this.post;
  }

  private async react(): Promise<void> {
    const { post, turn } = this;
    if (post)
      await this.sendRequest(`POST /voice/community/${post}/react`, () => true, { kind: 'up', on: turn % 2 === 0 });
  }
}

/**
 * Simulates one user for each access token, for `spanMs` milliseconds. Returns the results once every user has the last
 * response.
 */
export async function simulateUsers(
  address: string,
  tokens: readonly string[],
  { spanMs, clock }: { spanMs: number; clock: () => number },
): Promise<RequestResults> {
  const results = new RequestResults(address, clock);
  const end = performance.now() + spanMs;
  const live = async (token: string, place: number): Promise<void> => {
    const part = place / tokens.length;
    const copySize = Math.round(SMALLEST_COPY * (LARGEST_COPY / SMALLEST_COPY) ** part);
    // The users start one after another, because otherwise all would send their requests at the same moments.
    await sleep(part * PAUSE_MS);
    await new OrdinaryUser(results, token, place, copySize).run(() => performance.now() > end);
  };
  await Promise.all(tokens.map(live));
  return results;
}
