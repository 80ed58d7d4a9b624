/** All cards, their order, and which of them are visible. */
import { cats } from '../cards/cats';
import { cum } from '../cards/cum';
import { fx } from '../cards/fx';
import { inflow } from '../cards/inflow';
import { mtf } from '../cards/mtf';
import { perf } from '../cards/perf';
import { pnl } from '../cards/pnl';
import { rub } from '../cards/rub';
import { stats } from '../cards/stats';
import { value } from '../cards/value';
import type { AnalyticsCard } from '../parts/card';
import { saveAnalyticsSetting, getListSetting } from '../parts/card-settings';

const CARDS: readonly AnalyticsCard[] = [value, stats, pnl, inflow, rub, cum, cats, perf, mtf, fx];

/**
 * Returns all cards in the order that the user has saved. A card that is missing in it follows the card before it in
 * `ALL_CARDS`.
 */
export function order(): AnalyticsCard[] {
  const saved = [...new Set(getListSetting('analyticsOrder'))];
  const cards = saved.flatMap((id) => CARDS.find((card) => card.id === id) ?? []);
  for (const [i, card] of CARDS.entries()) {
    if (!cards.includes(card)) cards.splice(cards.findIndex((one) => one === CARDS[i - 1]) + 1, 0, card);
  }
  return cards;
}

export function getVisibleCards(): AnalyticsCard[] {
  const hidden = getListSetting('analyticsHidden') ?? [];
  return order().filter((card) => !hidden.includes(card.id) && card.hasContent?.() !== false);
}

function orderIds(): string[] {
  return order().map(({ id }) => id);
}

/** Swaps two cards. Hidden cards keep their places. */
export function swapCards(firstId: string, secondId: string): void {
  const swapped = orderIds().map((id) => (id === firstId ? secondId : id === secondId ? firstId : id));
  saveAnalyticsSetting('analyticsOrder', swapped);
}

/** Saves the order of the visible cards. Hidden cards move to the end. */
export function saveCardOrder(visibleIds: readonly string[]): void {
  saveAnalyticsSetting('analyticsOrder', [...new Set([...visibleIds, ...orderIds()])]);
}
