/** Outages of an exchange: unavailable, failing during a longer reading, or refusing an expired key. */
import type { Exchange } from '../../server/simulated/accounts/demo-keys';
import type { Answer } from '../device/line';
import type { SeededRandom } from '../life/seeded-random';

const DAY = 86_400_000;
type Way = 'gone' | 'busy' | 'over';

const GONE = { status: 503, text: '<html><h1>503 Service Temporarily Unavailable</h1></html>' };
const ANSWERS: Readonly<Record<Exchange, Readonly<Record<Way, Answer>>>> = {
  okx: {
    gone: GONE,
    busy: { status: 429, text: '{"code":"50011","msg":"Too Many Requests","data":[]}' },
    over: { status: 401, text: '{"code":"50119","msg":"API key doesn\'t exist","data":[]}' },
  },
  binance: {
    gone: GONE,
    // Binance fails completely, because between its balances and its transfers a failure would leave an unclear
    // state.
    busy: GONE,
    over: { status: 401, text: '{"code":-2015,"msg":"Invalid API-key, IP, or permissions for action."}' },
  },
};

export class Outages {
  /** The only key that the exchange accepts. */
  key: 'read' | 'trade' = 'read';
  private way: Way = 'gone';
  private from = 0;
  private to = 0;

  constructor(
    private readonly ex: Exchange,
    private readonly chance: SeededRandom,
  ) {}

  /** Whether the key has expired. It stays so until the user replaces it. */
  isOver(now: number): boolean {
    return this.way === 'over' && this.to > 0 && now >= this.from;
  }

  /** The user creates another key. */
  renew(): void {
    this.key = this.key === 'read' ? 'trade' : 'read';
    this.to = 0;
  }

  private plan(now: number): void {
    const { chance } = this;
    this.from = now + chance.between(5, 60) * DAY;
    this.to = this.from + chance.between(0.01, 3) * DAY;
    this.way = chance.of(['gone', 'busy', 'busy', 'over']);
  }

  /** The error response to a request, or null if the exchange works. */
  instead(signer: string, now: number): Answer | null {
    const answers = ANSWERS[this.ex];
    if (signer !== this.key) return answers.over;
    if (now > this.to && !this.isOver(now)) this.plan(now);
    if (now < this.from) return null;
    // A long history has many pages, and each of them may fail.
    const fails = this.way !== 'busy' || this.ex === 'binance' || this.chance.is(0.2);
    return fails ? answers[this.way] : null;
  }
}
