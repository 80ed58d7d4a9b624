/** An exchange that isn't there for a while, breaks off in the middle, or doesn't take the key any more. */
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
    // Its transfers may be read later than its balances: until then nobody can tell what is true.
    busy: GONE,
    over: { status: 401, text: '{"code":-2015,"msg":"Invalid API-key, IP, or permissions for action."}' },
  },
};

export class Outages {
  /** The one key that it takes. */
  key: 'read' | 'trade' = 'read';
  private way: Way = 'gone';
  private from = 0;
  private to = 0;

  constructor(
    private readonly ex: Exchange,
    private readonly chance: SeededRandom,
  ) {}

  /** Whether the key has expired: until there is another one. */
  isOver(now: number): boolean {
    return this.way === 'over' && this.to > 0 && now >= this.from;
  }

  /** Its owner makes another key. */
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

  /** What it says in place of an answer. */
  instead(signer: string, now: number): Answer | null {
    const answers = ANSWERS[this.ex];
    if (signer !== this.key) return answers.over;
    if (now > this.to && !this.isOver(now)) this.plan(now);
    if (now < this.from) return null;
    // A long answer has many pages, and any of them may fail.
    const fails = this.way !== 'busy' || this.ex === 'binance' || this.chance.is(0.2);
    return fails ? answers[this.way] : null;
  }
}
