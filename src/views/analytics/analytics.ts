/** The analytics: cards over the portfolio's history, each with a period of its own, in the person's order. */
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

/** So many cards stand when the screen shows; the others follow one by one. */
const AT_ONCE = 3;
const NEXT_IN = 16;
const REFRESH_EVERY = 30 * SECOND;

/** What lives as long as the screen shows. */
interface Shown {
  host: HTMLElement;
  list: HTMLElement;
  slots: CardSlot[];
  context: AnalyticsData;
  life: AbortController;
  lastBuild: number;
  /** Days were closed that the cards don't know. */
  outdated?: true;
  next?: ReturnType<typeof setTimeout>;
  /** Ends the drag that is under way. */
  dragging?: () => void;
}

let shown: Shown | null = null;

function rebuildCard(id: string): void {
  shown?.slots.find(({ card }) => card.id === id)?.fill(ctx());
}

function slotOf(inside: Element | null): CardSlot | undefined {
  return shown?.slots.find(({ el }) => el.contains(inside));
}

/** One card that throws doesn't stop the others. */
function eachSlot(step: (slot: CardSlot) => unknown): void {
  for (const slot of shown?.slots ?? []) attempt(slot.card.id, () => step(slot));
}

function buildNext(screen: Shown, count: number): void {
  const waiting = screen.slots.filter(({ isFillRequested: begun }) => !begun);
  for (const slot of waiting.slice(0, count)) slot.fill(screen.context);
  if (waiting.length > count) screen.next = setTimeout(() => buildNext(screen, 1), NEXT_IN);
}

function redraw(): void {
  eachSlot(({ built }) => built.redraw?.());
}

/** The first card can't go up, nor the last one down. An arrow that ends there gives the focus to its pair. */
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

/** The neighbour is the one that moves, so the pressed arrow keeps the focus. */
function moveCard(arrow: Element, up: boolean): void {
  const slot = slotOf(arrow);
  const other = slot && slotOf(up ? slot.el.previousElementSibling : slot.el.nextElementSibling);
  if (!slot || !other) return;
  swapCards(slot.card.id, other.card.id);
  if (up) slot.el.after(other.el);
  else slot.el.before(other.el);
  if (shown) markEnds(shown.list);
  haptic();
  slot.el.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
}

function pickUp(screen: Shown, press: PointerEvent): void {
  const slot = slotOf((press.target as Element).closest('.drag-handle'));
  if (!slot || screen.dragging || press.button !== 0) return;
  screen.dragging = startDrag(press, {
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
  const unwatch = QZ.on('days:closed', () => (screen.outdated = true));
  screen.life.signal.addEventListener('abort', unwatch);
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

/** Charts other than the value's are left as the person has zoomed and moved them. */
function update(live: LiveView): void {
  if (!shown) return;
  // Built before the first prices came: today's figures were guesses.
  const guessed = unpriced(live) < unpriced(shown.context.live);
  if (!shown.dragging && (guessed || shown.outdated)) return rerender();
  eachSlot(({ built }) => built.live?.(live));
  if (shown.dragging || !isOlderThan(shown.lastBuild, REFRESH_EVERY)) return;
  shown.lastBuild = Date.now();
  const context = ctx();
  eachSlot(({ built }) => built.refresh?.(context));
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
