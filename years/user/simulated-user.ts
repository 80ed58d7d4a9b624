/** Performs the actions of a scenario in the app, and enters what really happened into the reference ledger. */
import type { Device } from '../device/device';
import { dayAfter, dayOf, endOf } from '../reference/days';
import type { LedgerEntry, UnitsChange } from '../reference/reference-ledger';
import type { ReferenceMarket } from '../reference/reference-market';
import { LISTED_ASSETS } from '../world/listed-assets';
import type { ExchangeAccount } from '../world/exchange-account';
import { hasNoFailures, areCurrentPricesWrong } from '../world/source-failures';
import { CATEGORY_ACTIONS } from './category-actions';
import { EDIT_ACTIONS } from './edit-actions';
import {
  scaleToPrice,
  isCountedAsDollar,
  isStablecoin,
  MAIN_STABLECOIN,
  type ActionContext,
  type TypedEntry,
  FORM_OPEN_MS,
} from './operation-actions';
import type { Action } from './actions';
import type { Scenario } from './scenario';
import { TRANSFER_ACTIONS } from './transfer-actions';
import { type Portfolio, UserPortfolios } from './user-portfolios';
import { STAKE_ACTIONS } from './stake-actions';
import { TRADE_ACTIONS } from './trade-actions';
import { describeOperation } from './describe-operation';

/** An action on one of the portfolios in which the user enters operations by hand. */
type OwnPortfolioAction = Action & { does: Exclude<Action['does'], 'sort'> };
type Stored = Exclude<ReturnType<Device['app']['editOperation']>, string>;

const OPERATION_ACTIONS = { ...TRADE_ACTIONS, ...TRANSFER_ACTIONS };
const DIARY_ACTIONS = { ...EDIT_ACTIONS, ...CATEGORY_ACTIONS };

function hasKey<Table extends object>(table: Table, does: PropertyKey): does is keyof Table {
  return does in table;
}

/**
 * Returns the action with a price that the user types, for times when the app can't fetch correct prices. Two actions
 * depend on a price but have no field for it, so they are changed: a correction counts as a gain instead of an inflow,
 * and instead of another coin the user buys USDT with the national currency.
 */
function withTypedPrice(act: Action): Action {
  const { does } = act;
  return { ...act, priced: true, ...(does === 'count' && { other: 1 }), ...(does === 'payCoin' && { does: 'pay' }) };
}

/**
 * How long a device waits before it makes a backup, so that it has received the other device's operations even from a
 * slow server.
 */
const FULL_SYNC_MS = 40_000;

/** Creates the assets and categories that an operation needs, if the diary doesn't have them yet. */
function createMissingAssets(device: Device, assets: readonly string[], { cats, homes }: Portfolio): void {
  const { engine } = device.app.QZ;
  for (const cat of cats) engine?.ensureCategory(cat);
  for (const asset of assets.filter((id) => !engine?.asset(id))) {
    if (isCountedAsDollar(asset)) engine?.ensureBuiltin(asset);
    else if (LISTED_ASSETS[asset]) {
      const { tv, cur, tvType } = LISTED_ASSETS[asset];
      device.app.addAsset({ ticker: asset, source: 'tv', tv, cur, tvType, cat: homes.shares });
    } else
      device.app.addAsset({
        ticker: asset,
        sym: `${asset}USDT`,
        source: 'aggregate',
        cat: homes[isStablecoin(asset) ? 'fund' : 'coins'],
      });
  }
}

export class SimulatedUser {
  readonly portfolios: UserPortfolios;

  constructor(
    private readonly scenario: Pick<Scenario, 'assets' | 'cats' | 'troubles'>,
    private readonly market: ReferenceMarket,
    private readonly now: () => number,
    exchange: ExchangeAccount | null,
  ) {
    this.portfolios = new UserPortfolios(() => dayOf(now()), scenario.cats, exchange);
  }

  /**
   * Performs an action and returns a description of it. If `mayChange` is false, existing operations aren't edited,
   * because the edit could conflict with one on the other device.
   */
  async perform(act: Action, device: Device, mayChange: boolean): Promise<string> {
    const { into = 0 } = act;
    if (act.does === 'sort')
      return mayChange ? this.portfolios.editLinkedCategories(act, device) : 'leaves it as it is';
    if (!(await this.portfolios.openForEntry(device, into))) return 'finds one portfolio only';
    const told = await this.performInPortfolio(act as OwnPortfolioAction, device, this.portfolios.own[into], mayChange);
    return into ? `${told}, in the second portfolio` : told;
  }

  private async performInPortfolio(
    act: OwnPortfolioAction,
    device: Device,
    portfolio: Portfolio,
    mayChange: boolean,
  ): Promise<string> {
    const { does, back } = act;
    const knows = device.online && !areCurrentPricesWrong(this.scenario.troubles, this.now());
    const scene = { ...this.createContext(portfolio, dayAfter(dayOf(this.now()), -back)), knows };
    if (does === 'restore') return mayChange ? this.restoreOldCopy(act, device, portfolio) : 'leaves it as it is';
    // Two corrections in the same minute on different devices would have no clear order.
    if (does === 'count' && !mayChange) return 'counts nothing';
    if (hasKey(DIARY_ACTIONS, does))
      return mayChange ? DIARY_ACTIONS[does](act, device, portfolio, scene) : 'leaves it as it is';
    if (hasKey(STAKE_ACTIONS, does)) return STAKE_ACTIONS[does](act, device, portfolio, scene);
    const known = knows ? act : withTypedPrice(act);
    const told = OPERATION_ACTIONS[known.does as typeof does](known, scene);
    return told ? this.enterOperation(told, device, portfolio, scene) : `has nothing to ${does}`;
  }

  /**
   * Makes a backup, enters and edits operations, and restores the backup. It is restored twice, as users do when
   * nothing seems to happen. Returns a description.
   */
  private async restoreOldCopy(act: Action, device: Device, portfolio: Portfolio): Promise<string> {
    await device.clock.advance(FULL_SYNC_MS);
    const file = device.app.createBackupFile();
    const goBack = portfolio.createSnapshot();
    const told: string[] = [];
    for (const does of ['bring', 'delete', 'correct', 'buy'] as const)
      told.push(await this.performInPortfolio({ ...act, does }, device, portfolio, true));
    for (const _ of ['once', 'twice']) await device.clock.advanceUntilDone(device.app.restoreBackup(file));
    goBack();
    return `${told.join(', ')}: and restores the copy from before that`;
  }

  private createContext({ truth, cats }: Portfolio, day: string): Omit<ActionContext, 'knows'> {
    const { assets } = this.scenario;
    const coins = assets.filter((asset) => !LISTED_ASSETS[asset]);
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

  /**
   * Converts the amount paid from dollars into units of the coin `fund`, at the price that the app has stored for it.
   * Without such a price the coin counts as a dollar, and nothing changes.
   */
  private applyPaymentPrice(
    moves: readonly UnitsChange[],
    { fund = '', fundPrice }: Stored,
    day: string,
  ): readonly UnitsChange[] {
    if (!fundPrice) return moves;
    const each = this.market.getConfirmedPrice(fund, day, fundPrice);
    return moves.map((move) => (move.asset === fund ? { ...move, units: move.units / each } : move));
  }

  private async enterOperation(
    told: TypedEntry,
    device: Device,
    portfolio: Portfolio,
    { day }: ActionContext,
  ): Promise<string> {
    const { asset = '', toAsset, fund } = told.typed;
    const isPast = day < dayOf(this.now());
    const asked = { ...told.true, day, at: isPast ? endOf(day) : this.now() };
    if (!portfolio.truth.isUnambiguous(asked)) return `leaves out ${describeOperation({ ...told.typed, d: day })}`;
    const named = [told.isNew ? undefined : asset, toAsset, MAIN_STABLECOIN, fund];
    createMissingAssets(
      device,
      named.flatMap((id) => (id && id !== 'ext' ? id : [])),
      portfolio,
    );
    // An operation of a past day gets the time 23:59, so that it comes after everything else on that day.
    const typed = { ...told.typed, d: day, ...(isPast && { time: '23:59' }), ...(told.isOpen && { price: undefined }) };
    const form = told.isNew ? device.app.openCurrencyForm(asset, typed) : device.app.openOperationForm(typed);
    await device.clock.advance(FORM_OPEN_MS);
    const stored = form.save();
    if (typeof stored === 'string') {
      // A purchase with money from outside can't lack funds and the form finds the exchange rate, so a refusal is a
      // fault.
      if (told.isNew && device.online && hasNoFailures(this.scenario.troubles, this.now()))
        device.loggedProblems.push(`${stored}: ${describeOperation(typed)}`);
      return `is refused "${stored}": ${describeOperation(typed)}`;
    }
    const { price = 0 } = stored;
    const times = told.isOpen ? this.market.getConfirmedPrice(asset, day, price) / (told.typed.price ?? price) : 1;
    const entry: LedgerEntry = {
      ...scaleToPrice(told.true, asset, times),
      day,
      at: isPast ? endOf(day) : this.now(),
      ...(!isPast && { prices: asset ? { [asset]: this.market.getNearestPrice(asset, day, price) } : {} }),
    };
    portfolio.truth.entries.set(stored.id, { ...entry, moves: this.applyPaymentPrice(entry.moves, stored, day) });
    portfolio.done.push({ id: stored.id, typed });
    return `enters ${describeOperation(typed)}`;
  }
}
