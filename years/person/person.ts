/** Performs the actions of a scenario in the app, and enters what really happened into the reference ledger. */
import type { Device } from '../device/device';
import { dayAfter, dayOf, endOf } from '../truth/days';
import type { Entry, Move } from '../truth/ledger';
import type { Market } from '../truth/market';
import { SHARES } from '../world/shares';
import type { ExchangeAccount } from '../world/exchange';
import { isQuiet, misleads } from '../world/troubles';
import { CATEGORIES } from './categories';
import { CHANGES } from './changes';
import { atPrice, isDollar, isStable, MONEY, type Scene, type TypedEntry, TYPING_MS } from './deeds';
import type { Act } from './acts';
import type { Life } from './life';
import { MOVES } from './money';
import { type Portfolio, Portfolios } from './portfolios';
import { STAKES } from './stakes';
import { TRADES } from './trades';
import { wordsOf } from './words';

/** An action on one of the user's own portfolios. */
type OwnAct = Act & { does: Exclude<Act['does'], 'sort'> };
type Stored = Exclude<ReturnType<Device['app']['change']>, string>;

const DEEDS = { ...TRADES, ...MOVES };
const RECORDS = { ...CHANGES, ...CATEGORIES };

function isIn<Table extends object>(table: Table, does: PropertyKey): does is keyof Table {
  return does in table;
}

/**
 * While the app can't fetch right prices, the user types them.
 * A correction has no field for a price, so it becomes a gain instead of an inflow. A coin bought with a national
 * currency has none either, so dollars are bought instead.
 */
function withPrice(act: Act): Act {
  const { does } = act;
  return { ...act, priced: true, ...(does === 'count' && { other: 1 }), ...(does === 'payCoin' && { does: 'pay' }) };
}

/**
 * A backup contains the operations of the other device only after this one has received them. A slow server may need
 * this long.
 */
const HEARS_ALL_MS = 40_000;

/** Creates the assets and categories that an operation needs. */
function prepare(device: Device, assets: readonly string[], { cats, homes }: Portfolio): void {
  const { engine } = device.app.QZ;
  for (const cat of cats) engine?.ensureCategory(cat);
  for (const asset of assets.filter((id) => !engine?.asset(id))) {
    if (isDollar(asset)) engine?.ensureBuiltin(asset);
    else if (SHARES[asset]) {
      const { tv, cur, tvType } = SHARES[asset];
      device.app.addAsset({ ticker: asset, source: 'tv', tv, cur, tvType, cat: homes.shares });
    } else
      device.app.addAsset({
        ticker: asset,
        sym: `${asset}USDT`,
        source: 'aggregate',
        cat: homes[isStable(asset) ? 'fund' : 'coins'],
      });
  }
}

export class Person {
  readonly portfolios: Portfolios;

  constructor(
    private readonly life: Pick<Life, 'assets' | 'cats' | 'troubles'>,
    private readonly market: Market,
    private readonly now: () => number,
    exchange: ExchangeAccount | null,
  ) {
    this.portfolios = new Portfolios(() => dayOf(now()), life.cats, exchange);
  }

  /** Performs an action and returns a description of it. */
  async act(act: Act, device: Device, mayChange: boolean): Promise<string> {
    const { into = 0 } = act;
    if (act.does === 'sort') return mayChange ? this.portfolios.sort(act, device) : 'leaves it as it is';
    if (!(await this.portfolios.openFor(device, into))) return 'finds one portfolio only';
    const told = await this.does(act as OwnAct, device, this.portfolios.own[into], mayChange);
    return into ? `${told}, in the second portfolio` : told;
  }

  private async does(act: OwnAct, device: Device, portfolio: Portfolio, mayChange: boolean): Promise<string> {
    const { does, back } = act;
    const knows = device.online && !misleads(this.life.troubles, this.now());
    const scene = { ...this.scene(portfolio, dayAfter(dayOf(this.now()), -back)), knows };
    if (does === 'restore') return mayChange ? this.restore(act, device, portfolio) : 'leaves it as it is';
    // Two corrections in the same minute on different devices would have no clear order.
    if (does === 'count' && !mayChange) return 'counts nothing';
    if (isIn(RECORDS, does)) return mayChange ? RECORDS[does](act, device, portfolio, scene) : 'leaves it as it is';
    if (isIn(STAKES, does)) return STAKES[does](act, device, portfolio, scene);
    const known = knows ? act : withPrice(act);
    const told = DEEDS[known.does as typeof does](known, scene);
    return told ? this.enter(told, device, portfolio, scene) : `has nothing to ${does}`;
  }

  /**
   * The user makes a backup, enters operations and restores the backup, twice, as users do when nothing seems to
   * happen.
   */
  private async restore(act: Act, device: Device, portfolio: Portfolio): Promise<string> {
    await device.clock.pass(HEARS_ALL_MS);
    const file = device.app.backupFile();
    const goBack = portfolio.remember();
    const told: string[] = [];
    for (const does of ['bring', 'delete', 'correct', 'buy'] as const)
      told.push(await this.does({ ...act, does }, device, portfolio, true));
    for (const _ of ['once', 'twice']) await device.clock.during(device.app.restore(file));
    goBack();
    return `${told.join(', ')}: and restores the copy from before that`;
  }

  private scene({ truth, cats }: Portfolio, day: string): Omit<Scene, 'knows'> {
    const { assets } = this.life;
    const coins = assets.filter((asset) => !SHARES[asset]);
    return {
      truth,
      assets,
      coins,
      cats: cats.length > 0 ? cats : [undefined],
      market: this.market,
      now: this.now(),
      day,
    };
  }

  /** Adjusts the units of a paying coin that has a price of its own to the price that the app has stored. */
  private paid(moves: readonly Move[], { fund = '', fundPrice }: Stored, day: string): readonly Move[] {
    if (!fundPrice) return moves;
    const each = this.market.seen(fund, day, fundPrice);
    return moves.map((move) => (move.asset === fund ? { ...move, units: move.units / each } : move));
  }

  private async enter(told: TypedEntry, device: Device, portfolio: Portfolio, { day }: Scene): Promise<string> {
    const { asset = '', toAsset, fund } = told.typed;
    const isPast = day < dayOf(this.now());
    const asked = { ...told.true, day, at: isPast ? endOf(day) : this.now() };
    if (!portfolio.truth.isClear(asked)) return `leaves out ${wordsOf({ ...told.typed, d: day })}`;
    const named = [told.isNew ? undefined : asset, toAsset, MONEY, fund];
    prepare(
      device,
      named.flatMap((id) => (id && id !== 'ext' ? id : [])),
      portfolio,
    );
    // Late in the day, after everything else that happened on it.
    const typed = { ...told.typed, d: day, ...(isPast && { time: '23:59' }), ...(told.isOpen && { price: undefined }) };
    const form = told.isNew ? device.app.openMoneyForm(asset, typed) : device.app.openForm(typed);
    await device.clock.pass(TYPING_MS);
    const stored = form.save();
    if (typeof stored === 'string') {
      // A purchase with money from outside can't lack funds and the form finds the exchange rate, so a refusal is a
      // fault.
      if (told.isNew && device.online && isQuiet(this.life.troubles, this.now()))
        device.said.push(`${stored}: ${wordsOf(typed)}`);
      return `is refused "${stored}": ${wordsOf(typed)}`;
    }
    const { price = 0 } = stored;
    const times = told.isOpen ? this.market.seen(asset, day, price) / (told.typed.price ?? price) : 1;
    const entry: Entry = {
      ...atPrice(told.true, asset, times),
      day,
      at: isPast ? endOf(day) : this.now(),
      ...(!isPast && { prices: asset ? { [asset]: this.market.nearest(asset, day, price) } : {} }),
    };
    portfolio.truth.entries.set(stored.id, { ...entry, moves: this.paid(entry.moves, stored, day) });
    portfolio.done.push({ id: stored.id, typed });
    return `enters ${wordsOf(typed)}`;
  }
}
