/** Which cards there are, in which order, and which of them show. */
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
import type { Card } from '../parts/card';
import { choose, chosenList } from '../parts/choices';

const CARDS: readonly Card[] = [value, stats, pnl, inflow, rub, cum, cats, perf, mtf, fx];

/** A card that the saved order doesn't know follows the one before it in the table. */
export function order(): Card[] {
  const saved = [...new Set(chosenList('analyticsOrder'))];
  const cards = saved.flatMap((id) => CARDS.find((card) => card.id === id) ?? []);
  for (const [i, card] of CARDS.entries()) {
    if (!cards.includes(card)) cards.splice(cards.findIndex((one) => one === CARDS[i - 1]) + 1, 0, card);
  }
  return cards;
}

export function shownCards(): Card[] {
  const hidden = chosenList('analyticsHidden') ?? [];
  return order().filter((card) => !hidden.includes(card.id) && card.applies?.() !== false);
}

function orderIds(): string[] {
  return order().map(({ id }) => id);
}

/** Hidden cards keep their places. */
export function swapInOrder(one: string, other: string): void {
  const swapped = orderIds().map((id) => (id === one ? other : id === other ? one : id));
  choose('analyticsOrder', swapped);
}

/** Hidden cards go to the end. */
export function keepOrder(onScreen: readonly string[]): void {
  choose('analyticsOrder', [...new Set([...onScreen, ...orderIds()])]);
}
