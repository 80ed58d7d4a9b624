/**
 * The analytics screen: cards about the portfolio's history, each with its own period, in the order that the user has
 * chosen.
 */
import { attempt } from '../../app/attempt';
import { rerender } from '../../app/pages/navigation';
import { views } from '../../app/views';
import { handleButtonClicks, requireElement } from '../../charts/widgets/chart-controls';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, setInnerHtml } from '../../foundation/text/markup';
import { isOlderThan } from '../../foundation/time/age';
import { SECOND } from '../../foundation/time/durations';
import { configure } from './frame/configure';
import { startDrag } from './frame/drag';
import { saveCardOrder, getVisibleCards, swapCards } from './frame/order';
import { ctx, CardSlot } from './frame/card-slot';
import type { AnalyticsData } from './parts/card';
import './analytics.css';
import { fitAll } from '../../foundation/ui/fit-text';
import { $$, haptic } from '../../foundation/ui/elements';

/** The number of cards that are built at once when the screen opens. The others follow one by one. */
const AT_ONCE = 3;
/** The pause before the next card is built, in milliseconds. */
const NEXT_IN = 16;
const REFRESH_EVERY = 30 * SECOND;

/** The state of the open screen. */
interface Shown {
  host: HTMLElement;
  list: HTMLElement;
  slots: CardSlot[];
  context: AnalyticsData;
  life: AbortController;
  lastBuild: number;
  /** Whether days were closed after the cards were built. */
  outdated?: true;
  next?: ReturnType<typeof setTimeout>;
  /** Cancels the current drag of a card. */
  dragging?: () => void;
}

let shown: Shown | null = null;

function rebuildCard(id: string): void {
  shown?.slots.find(({ card }) => card.id === id)?.fill(ctx());
}

function slotOf(element: Element | null): CardSlot | undefined {
  return shown?.slots.find(({ el }) => el.contains(element));
}

/** Runs the action for every card. An error in one card doesn't stop the others. */
function eachSlot(action: (slot: CardSlot) => unknown): void {
  for (const slot of shown?.slots ?? []) attempt(slot.card.id, () => action(slot));
}

function buildNext(screen: Shown, count: number): void {
  const waiting = screen.slots.filter(({ isFillRequested: begun }) => !begun);
  for (const slot of waiting.slice(0, count)) slot.fill(screen.context);
  if (waiting.length > count) screen.next = setTimeout(() => buildNext(screen, 1), NEXT_IN);
}

function redraw(): void {
  eachSlot(({ built }) => built.redraw?.());
}

/**
 * Disables "up" on the first card and "down" on the last one. When the focused button gets disabled, the card's other
 * button receives the focus.
 */
function markEnds(list: HTMLElement): void {
  const cards = $$('[data-card]', list);
  for (const [at, card] of cards.entries()) {
    const [up, down] = $$<HTMLButtonElement>('[data-move]', card);
    if (!up || !down) continue;
    const focused = document.activeElement;
    up.disabled = at === 0;
    down.disabled = at === cards.length - 1;
    if (focused === up && up.disabled) down.focus();
    if (focused === down && down.disabled) up.focus();
  }
}

/**
 * Swaps a card with its neighbour. The neighbour's element is the one that moves in the page, because the pressed
 * button would lose the focus otherwise.
 */
function moveCard(arrow: Element, isMovingUp: boolean): void {
  const slot = slotOf(arrow);
  const other = slot && slotOf(isMovingUp ? slot.el.previousElementSibling : slot.el.nextElementSibling);
  if (!slot || !other) return;
  swapCards(slot.card.id, other.card.id);
  if (isMovingUp) slot.el.after(other.el);
  else slot.el.before(other.el);
  if (shown) markEnds(shown.list);
  haptic();
  slot.el.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
}

function pickUp(screen: Shown, event: PointerEvent): void {
  const slot = slotOf((event.target as Element).closest('.drag-handle'));
  if (!slot || screen.dragging || event.button !== 0) return;
  screen.dragging = startDrag(event, {
    card: slot.el,
    list: screen.list,
    view: screen.host,
    dropped() {
      screen.dragging = undefined;
      saveCardOrder($$('[data-card]', screen.list).map(({ dataset }) => dataset['card'] ?? ''));
      markEnds(screen.list);
      redraw();
    },
  });
}

function render(host: HTMLElement): void {
  setInnerHtml(
    host,
    html`<div class="an-cards"></div>
      <button type="button" class="btn sm an-configure" data-configure>${icon('layers')}${T('Порядок и скрытые графики')}</button>`,
  );
  const list = requireElement(host, '.an-cards');
  const slots = getVisibleCards().map((card) => new CardSlot(card, () => rebuildCard(card.id)));
  list.append(...slots.map(({ el }) => el));
  markEnds(list);
  const screen: Shown = { host, list, slots, context: ctx(), life: new AbortController(), lastBuild: Date.now() };
  shown = screen;
  const unsubscribe = QZ.on('days:closed', () => (screen.outdated = true));
  screen.life.signal.addEventListener('abort', unsubscribe);
  host.addEventListener('pointerdown', (press) => pickUp(screen, press));
  handleButtonClicks(host, screen.life.signal, {
    configure: () => configure(rerender),
    help: (_, button) => slotOf(button)?.help(),
    fullscreen: (_, button) => slotOf(button)?.built.fullscreen?.(),
    move: (step, arrow) => moveCard(arrow, Number(step) < 0),
    filter(_, button) {
      const slot = slotOf(button);
      slot?.card.filter?.(ctx(), slot.rebuild);
    },
  });
  buildNext(screen, AT_ONCE);
}

function unpriced(view: LiveView | null): number {
  return view ? Object.values(view.a).filter(({ live }) => !live).length : Infinity;
}

/**
 * Shows new live prices. Only the chart of the portfolio's value follows them at once, so that the other charts keep
 * the user's zoom and position.
 */
function update(live: LiveView): void {
  if (!shown) return;
  // The cards were built before the first prices arrived, so today's figures were only estimates.
  const hasNewLivePrices = unpriced(live) < unpriced(shown.context.live);
  if (!shown.dragging && (hasNewLivePrices || shown.outdated)) return rerender();
  eachSlot(({ built }) => built.live?.(live));
  if (shown.dragging || !isOlderThan(shown.lastBuild, REFRESH_EVERY)) return;
  shown.lastBuild = Date.now();
  const data = ctx();
  eachSlot(({ built }) => built.refresh?.(data));
  const { list } = shown;
  requestAnimationFrame(() => fitAll(list));
}

function destroy(): void {
  if (!shown) return;
  clearTimeout(shown.next);
  shown.life.abort();
  shown.dragging?.();
  eachSlot((slot) => slot.rememberHeight());
  eachSlot((slot) => slot.free());
  shown = null;
}

views['analytics'] = { render, update, redraw, destroy };
