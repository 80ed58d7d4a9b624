/** Does in the app what a life says, and writes into the truth what really happened. */
import type { Device } from '../device/device';
import { dayAfter, dayOf } from '../truth/days';
import type { Entry } from '../truth/ledger';
import type { Market } from '../truth/market';
import { SHARES } from '../world/shares';
import { correct, remove } from './changes';
import { DEEDS, MONEY } from './deeds';
import type { Act } from './life';
import { type Portfolio, Portfolios } from './portfolios';
import { wordsOf } from './words';

const TYPING_MS = 8000;

function knowAssets({ moves }: Entry, { app }: Device): void {
  const fresh = Object.keys(moves).filter((asset) => !app.QZ.engine?.asset(asset));
  for (const asset of fresh) {
    if (asset === MONEY) app.QZ.engine?.ensureBuiltin(MONEY);
    else if (SHARES[asset])
      app.addAsset({ ticker: asset, source: 'tv', tvType: 'stock', cat: 'Акции', ...SHARES[asset] });
    else app.addAsset({ ticker: asset, sym: `${asset}USDT`, source: 'aggregate', cat: 'Монеты' });
  }
}

export class Person {
  readonly portfolios = new Portfolios();

  constructor(
    private readonly assets: readonly string[],
    private readonly market: Market,
    private readonly now: () => number,
  ) {}

  /** Tells in words what was done. */
  async act(act: Act, device: Device, mayChange: boolean): Promise<string> {
    const { into = 0 } = act;
    if (!(await this.portfolios.open(device, into))) return 'finds one portfolio only';
    const portfolio = this.portfolios.own[into];
    const told = await this.does(act, device, portfolio, mayChange);
    return into ? `${told}, in the second portfolio` : told;
  }

  private async does(act: Act, device: Device, portfolio: Portfolio, mayChange: boolean): Promise<string> {
    const { does } = act;
    if (does === 'correct' || does === 'delete') {
      if (!mayChange) return 'leaves it as it is';
      return (does === 'correct' ? correct : remove)(act, device, portfolio);
    }
    const day = dayAfter(dayOf(this.now()), -act.back);
    const { truth, done } = portfolio;
    const scene = { truth, assets: this.assets, market: this.market, now: this.now(), day };
    // Without a connection nobody else can tell a price.
    const told = DEEDS[does](device.online ? act : { ...act, priced: true }, scene);
    if (!told) return `has nothing to ${does}`;
    knowAssets(told.true, device);
    const leaveForm = device.app.openForm(Object.keys(told.true.moves));
    await device.clock.pass(TYPING_MS);
    leaveForm();
    // Late enough for whatever came on that day.
    const stored = device.app.enter({ ...told.typed, ...(act.back > 0 && { time: '23:59' }) });
    if (typeof stored === 'string') return `is refused "${stored}": ${wordsOf(told.typed)}`;
    truth.entries.set(stored.id, told.true);
    done.push({ id: stored.id, typed: told.typed });
    return `enters ${wordsOf(told.typed)}`;
  }
}
