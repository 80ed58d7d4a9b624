/** Does in the app what a life says, and writes into the truth what really happened. */
import type { Device } from '../device/device';
import { dayAfter, dayOf, endOf } from '../truth/days';
import type { Entry } from '../truth/ledger';
import type { Market } from '../truth/market';
import { SHARES } from '../world/shares';
import { CHANGES } from './changes';
import { MONEY, type Told, type Typed } from './deeds';
import type { Act, Life } from './life';
import { MOVES } from './money';
import { type Portfolio, Portfolios } from './portfolios';
import { TRADES } from './trades';
import { wordsOf } from './words';

const TYPING_MS = 8000;
const DEEDS = { ...TRADES, ...MOVES };

function isChange(does: Act['does']): does is keyof typeof CHANGES {
  return does in CHANGES;
}

/** Everything that an operation names is there before it. */
function prepare(device: Device, assets: readonly string[], cats: readonly string[]): void {
  const { engine } = device.app.QZ;
  for (const cat of cats) engine?.ensureCategory(cat);
  for (const asset of assets.filter((id) => !engine?.asset(id))) {
    if (asset === MONEY) engine?.ensureBuiltin(MONEY);
    else if (SHARES[asset])
      device.app.addAsset({ ticker: asset, source: 'tv', tvType: 'stock', cat: 'Акции', ...SHARES[asset] });
    else device.app.addAsset({ ticker: asset, sym: `${asset}USDT`, source: 'aggregate', cat: 'Монеты' });
  }
}

export class Person {
  readonly portfolios: Portfolios;

  constructor(
    private readonly life: Pick<Life, 'assets' | 'cats'>,
    private readonly market: Market,
    private readonly now: () => number,
  ) {
    this.portfolios = new Portfolios(() => dayOf(now()), life.cats);
  }

  /** Tells in words what was done. */
  async act(act: Act, device: Device, mayChange: boolean): Promise<string> {
    const { into = 0, does } = act;
    if (!(await this.portfolios.open(device, into))) return 'finds one portfolio only';
    const portfolio = this.portfolios.own[into];
    const changed = isChange(does) && (mayChange ? CHANGES[does](act, device, portfolio) : 'leaves it as it is');
    const told = changed || (await this.enter(act, device, portfolio));
    return into ? `${told}, in the second portfolio` : told;
  }

  private told(act: Act, online: boolean, { truth, cats }: Portfolio, day: string): Told {
    const { assets } = this.life;
    const scene = {
      truth,
      assets,
      cats: cats.length > 0 ? cats : [undefined],
      market: this.market,
      now: this.now(),
      day,
    };
    // Without a connection nobody else can tell a price.
    return isChange(act.does) ? null : DEEDS[act.does](online ? act : { ...act, priced: true }, scene);
  }

  private async enter(act: Act, device: Device, portfolio: Portfolio): Promise<string> {
    const day = dayAfter(dayOf(this.now()), -act.back);
    const told = this.told(act, device.online, portfolio, day);
    if (!told) return `has nothing to ${act.does}`;
    const assets = [told.typed.asset, told.typed.toAsset, MONEY].filter((asset) => asset !== undefined);
    prepare(device, assets, portfolio.cats);
    const leaveForm = device.app.openForm(assets);
    await device.clock.pass(TYPING_MS);
    leaveForm();
    // Late enough for whatever came on that day.
    const typed: Typed = { ...told.typed, d: day, ...(act.back > 0 && { time: '23:59' }) };
    const stored = device.app.enter(typed);
    if (typeof stored === 'string') return `is refused "${stored}": ${wordsOf(typed)}`;
    const entry: Entry = { ...told.true, day, at: act.back > 0 ? endOf(day) : this.now() };
    portfolio.truth.entries.set(stored.id, entry);
    portfolio.done.push({ id: stored.id, typed });
    return `enters ${wordsOf(typed)}`;
  }
}
