/**
 * Collects the data of the diary that the form of an operation needs, such as the holdings, categories and prices at
 * the time of the operation.
 */
import { app } from '../../app/app';
import { copyAllocation } from '../../diary/document/computed-diary';
import { listCategoriesAt } from '../../diary/document/category-roles';
import { engine } from '../../diary/engine';
import type { LedgerState, EpochMilliseconds } from '../../diary/types';
import { listMissingStablecoinOptions } from './built-in-stablecoins';
import type { OperationDraft, OperationContext } from './operation-draft';
import { getKnownPriceOnDay, getStoredOrSuggestedPrice, getPriceOnDayOrLatest } from './market-price';
import { resolveOperationTime, hasValidDayFormat, type DayAndTime } from './operation-time';
import { addDays, getToday } from '../../foundation/time/days';

/**
 * Returns the ledger's state without the holdings of the given categories. A new category can have the name of a
 * deleted one, and must not get what the deleted one held.
 */
function removeCategoriesFromLedger(state: LedgerState, names: readonly string[]): LedgerState {
  if (!names.some((name) => state.alloc[name])) return state;
  const alloc = copyAllocation(state.alloc);
  for (const name of names) delete alloc[name];
  return { ...state, alloc };
}

/**
 * Creates an operation's context: the diary, its holdings and its prices at the time of the operation. The holdings are
 * cached until the diary or the minute changes.
 */
export class OperationContextCache {
  private revision = -1;
  /** The holdings just before a minute, or at the end of a day. */
  private readonly holdings = new Map<string, LedgerState>();

  constructor(
    private readonly opened: DayAndTime & { t?: EpochMilliseconds },
    private readonly edited?: OperationContext['edited'],
  ) {}

  /**
   * Returns the context of the operation in `draft`. `wantedCategories` are the names of categories that the user wants
   * to use. Those that the diary doesn't have yet count as new and empty.
   */
  getContext(draft: OperationDraft, wantedCategories: readonly string[] = []): OperationContext {
    const doc = engine.get();
    if (!doc) throw new Error('No diary is open');
    const now = Date.now();
    const d = hasValidDayFormat(draft.d) ? draft.d : getToday();
    const at = resolveOperationTime({ d, time: draft.time }, now, this.opened);
    const newCategories = wantedCategories.filter((name) => name && !engine.category(name));
    return {
      doc,
      now,
      at,
      fund: engine.fundName(),
      cats: listCategoriesAt(doc, { d, t: at }).filter((name) => !newCategories.includes(name)),
      fresh: newCategories,
      catsOn: app.categoriesOn(),
      builtins: listMissingStablecoinOptions(),
      before: removeCategoriesFromLedger(this.getHoldingsBefore(d, at), newCategories),
      latest: removeCategoriesFromLedger(this.getHoldingsBefore(getToday(), now), newCategories),
      atDayEnd: () => removeCategoriesFromLedger(this.getHoldingsBefore(d, Infinity), newCategories),
      price: (id) => getPriceOnDayOrLatest(d, id),
      dayPrices: (id) => [getKnownPriceOnDay(d, id), getKnownPriceOnDay(addDays(d, -1), id)],
      offer: (id) => getStoredOrSuggestedPrice(d, id, this.edited?.stored),
      edited: this.edited,
    };
  }

  private getHoldingsBefore(d: string, t: EpochMilliseconds): LedgerState {
    const minute = `${d}|${Math.floor(t / 60_000)}`;
    // A context needs the holdings of three moments. Those of earlier ones would pile up while a form stays open.
    const isFull = this.holdings.size > 2 && !this.holdings.has(minute);
    if (isFull || this.revision !== engine.rev()) this.holdings.clear();
    this.revision = engine.rev();
    const holdings = this.holdings.get(minute) ?? engine.stateBefore({ id: this.edited?.stored.id, d, t });
    this.holdings.set(minute, holdings);
    return holdings;
  }
}
