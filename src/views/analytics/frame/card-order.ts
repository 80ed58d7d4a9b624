/** All cards, their order, and which of them are visible. */
import { categoryValuesCard } from '../cards/category-values-card';
import { growthCard } from '../cards/growth-card';
import { exchangeRateCard } from '../cards/exchange-rate-card';
import { inflowCard } from '../cards/inflow-card';
import { priceChangeTableCard } from '../cards/price-change-table-card';
import { priceSincePurchaseCard } from '../cards/price-since-purchase-card';
import { incomeCard } from '../cards/income-card';
import { fiatDepositsCard } from '../cards/fiat-deposits-card';
import { periodSummaryCard } from '../cards/period-summary-card';
import { portfolioValueCard } from '../cards/portfolio-value-card';
import type { AnalyticsCard } from '../parts/card';
import { saveAnalyticsSetting, getListSetting } from '../parts/card-settings';

const ALL_CARDS: readonly AnalyticsCard[] = [
  portfolioValueCard,
  periodSummaryCard,
  incomeCard,
  inflowCard,
  fiatDepositsCard,
  growthCard,
  categoryValuesCard,
  priceSincePurchaseCard,
  priceChangeTableCard,
  exchangeRateCard,
];

/**
 * Returns all cards in the order that the user has saved. A card that isn't in the saved order follows its predecessor
 * in `ALL_CARDS`.
 */
export function listCardsInOrder(): AnalyticsCard[] {
  const saved = [...new Set(getListSetting('analyticsOrder'))];
  const cards = saved.flatMap((id) => ALL_CARDS.find((card) => card.id === id) ?? []);
  for (const [i, card] of ALL_CARDS.entries()) {
    if (!cards.includes(card)) cards.splice(cards.findIndex((one) => one === ALL_CARDS[i - 1]) + 1, 0, card);
  }
  return cards;
}

export function getVisibleCards(): AnalyticsCard[] {
  const hidden = getListSetting('analyticsHidden') ?? [];
  return listCardsInOrder().filter((card) => !hidden.includes(card.id) && card.hasContent?.() !== false);
}

function listCardIds(): string[] {
  return listCardsInOrder().map(({ id }) => id);
}

/** Swaps two cards. Hidden cards keep their places. */
export function swapCards(firstId: string, secondId: string): void {
  const swapped = listCardIds().map((id) => (id === firstId ? secondId : id === secondId ? firstId : id));
  saveAnalyticsSetting('analyticsOrder', swapped);
}

/** Saves the order of the visible cards. Hidden cards are placed after them. */
export function saveVisibleCardOrder(visibleIds: readonly string[]): void {
  saveAnalyticsSetting('analyticsOrder', [...new Set([...visibleIds, ...listCardIds()])]);
}
