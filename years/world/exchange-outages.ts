/** Outages of an exchange: unavailable, failing during a longer reading, or refusing an expired key. */
import type { DemoExchange } from '../../server/simulated/accounts/demo-keys';
import type { PageResponse } from '../device/page-network';
import type { SeededRandom } from '../life/seeded-random';

const DAY_MS = 86_400_000;
type OutageKind = 'gone' | 'busy' | 'over';

const UNAVAILABLE = { status: 503, text: '<html><h1>503 Service Temporarily Unavailable</h1></html>' };
const OUTAGE_RESPONSES: Readonly<Record<DemoExchange, Readonly<Record<OutageKind, PageResponse>>>> = {
  okx: {
    gone: UNAVAILABLE,
    busy: { status: 429, text: '{"code":"50011","msg":"Too Many Requests","data":[]}' },
    over: { status: 401, text: '{"code":"50119","msg":"API key doesn\'t exist","data":[]}' },
  },
  binance: {
    gone: UNAVAILABLE,
    // Binance fails completely, because between its balances and its transfers a failure would leave an unclear
    // state.
    busy: UNAVAILABLE,
    over: { status: 401, text: '{"code":-2015,"msg":"Invalid API-key, IP, or permissions for action."}' },
  },
};

export class ExchangeOutages {
  /** The only key that the exchange accepts. */
  key: 'read' | 'trade' = 'read';
  private kind: OutageKind = 'gone';
  private from = 0;
  private to = 0;

  constructor(
    private readonly ex: DemoExchange,
    private readonly chance: SeededRandom,
  ) {}

  /** Whether the key has expired. It stays so until the user replaces it. */
  hasKeyExpired(now: number): boolean {
    return this.kind === 'over' && this.to > 0 && now >= this.from;
  }

  /** The user creates another key. */
  replaceKey(): void {
    this.key = this.key === 'read' ? 'trade' : 'read';
    this.to = 0;
  }

  private planNext(now: number): void {
    const { chance } = this;
    this.from = now + chance.between(5, 60) * DAY_MS;
    this.to = this.from + chance.between(0.01, 3) * DAY_MS;
    this.kind = chance.pick(['gone', 'busy', 'busy', 'over']);
  }

  /** The error response to a request, or null if the exchange works. */
  getErrorResponse(signer: string, now: number): PageResponse | null {
    const answers = OUTAGE_RESPONSES[this.ex];
    if (signer !== this.key) return answers.over;
    if (now > this.to && !this.hasKeyExpired(now)) this.planNext(now);
    if (now < this.from) return null;
    // A long history has many pages, and each of them may fail.
    const fails = this.kind !== 'busy' || this.ex === 'binance' || this.chance.is(0.2);
    return fails ? answers[this.kind] : null;
  }
}
