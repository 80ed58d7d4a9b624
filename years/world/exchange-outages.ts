/** Simulates outages of an exchange: it is unavailable, fails during a longer reading, or refuses an expired key. */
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
  /**
   * The API key that the exchange accepts at present, by the name of its permission. Requests with another key are
   * refused.
   */
  key: 'read' | 'trade' = 'read';
  private kind: OutageKind = 'gone';
  private from = 0;
  private to = 0;

  constructor(
    private readonly ex: DemoExchange,
    private readonly chance: SeededRandom,
  ) {}

  /** Returns whether the API key has expired. It remains expired until `replaceKey` is called. */
  hasKeyExpired(now: number): boolean {
    return this.kind === 'over' && this.to > 0 && now >= this.from;
  }

  /** Makes the exchange accept another API key instead of the present one, and ends the outage. */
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

  /**
   * Returns the error response to a request that was signed with the key `signer`, or null if the exchange accepts the
   * request.
   */
  getErrorResponse(signer: string, now: number): PageResponse | null {
    const answers = OUTAGE_RESPONSES[this.ex];
    if (signer !== this.key) return answers.over;
    if (now > this.to && !this.hasKeyExpired(now)) this.planNext(now);
    if (now < this.from) return null;
    // If OKX is busy, only some requests fail, so that reading a long history may also fail between two of its pages.
    const fails = this.kind !== 'busy' || this.ex === 'binance' || this.chance.is(0.2);
    return fails ? answers[this.kind] : null;
  }
}
