/**
 * The analytics screen: cards with charts and tables about the portfolio, prices and exchange rates, in the order that
 * the user has chosen.
 */
import { runOrLogError } from '../../app/run-or-log-error';
import { redrawCurrentPage } from '../../app/pages/navigation';
import { views } from '../../app/views';
import { bindButtonClicks } from '../../charts/widgets/chart-controls';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { on } from '../../foundation/bus';
import { html, setInnerHtml } from '../../foundation/text/markup';
import { isOlderThan } from '../../foundation/time/age';
import { SECOND } from '../../foundation/time/durations';
import { openCardVisibilitySheet } from './frame/card-visibility-sheet';
import { startCardDrag } from './frame/card-drag';
import { saveVisibleCardOrder, getVisibleCards, swapCards } from './frame/card-order';
import { getAnalyticsData, AnalyticsCardFrame } from './frame/card-slot';
import type { AnalyticsData } from './parts/card';
import './analytics.css';
import { fitMarkedTexts } from '../../foundation/ui/fit-text';
import { $$, vibrate, requireElement } from '../../foundation/ui/elements';

/** The number of cards that are built immediately when the screen opens. The others follow one after another. */
const INITIAL_CARD_COUNT = 3;
/** The pause before the next card is built, in milliseconds. */
const CARD_BUILD_DELAY = 16;
const REFRESH_INTERVAL = 30 * SECOND;

interface AnalyticsScreen {
  host: HTMLElement;
  list: HTMLElement;
  slots: AnalyticsCardFrame[];
  data: AnalyticsData;
  abortController: AbortController;
  refreshedAt: number;
  /**
   * Set when the closing prices of a past day were stored after the cards had been built. The cards must then be built
   * again.
   */
  isOutdated?: true;
  buildTimer?: ReturnType<typeof setTimeout>;
  /** Cancels the current drag of a card. Missing while no card is dragged. */
  cancelDrag?: () => void;
}

let currentScreen: AnalyticsScreen | null = null;

function rebuildCard(id: string): void {
  currentScreen?.slots.find(({ card }) => card.id === id)?.build(getAnalyticsData());
}

function findCardSlot(element: Element | null): AnalyticsCardFrame | undefined {
  return currentScreen?.slots.find(({ el }) => el.contains(element));
}

/** Runs the action for every card. An error in one card doesn't stop the others. */
function forEachSlot(action: (slot: AnalyticsCardFrame) => unknown): void {
  for (const slot of currentScreen?.slots ?? []) runOrLogError(slot.card.id, () => action(slot));
}

function buildNextCards(screen: AnalyticsScreen, count: number): void {
  const waiting = screen.slots.filter(({ hasBuildStarted }) => !hasBuildStarted);
  for (const slot of waiting.slice(0, count)) slot.build(screen.data);
  if (waiting.length > count) screen.buildTimer = setTimeout(() => buildNextCards(screen, 1), CARD_BUILD_DELAY);
}

function redraw(): void {
  forEachSlot(({ controller }) => controller.redraw?.());
}

/**
 * Disables "up" on the first card and "down" on the last one. When the focused button gets disabled, the card's other
 * button receives the focus.
 */
function updateMoveButtons(list: HTMLElement): void {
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
  const slot = findCardSlot(arrow);
  const other = slot && findCardSlot(isMovingUp ? slot.el.previousElementSibling : slot.el.nextElementSibling);
  if (!slot || !other) return;
  swapCards(slot.card.id, other.card.id);
  if (isMovingUp) slot.el.after(other.el);
  else slot.el.before(other.el);
  if (currentScreen) updateMoveButtons(currentScreen.list);
  vibrate();
  slot.el.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
}

function handleDragStart(screen: AnalyticsScreen, event: PointerEvent): void {
  const slot = findCardSlot((event.target as Element).closest('.drag-handle'));
  if (!slot || screen.cancelDrag || event.button !== 0) return;
  screen.cancelDrag = startCardDrag(event, {
    card: slot.el,
    list: screen.list,
    scrollContainer: screen.host,
    onDrop() {
      screen.cancelDrag = undefined;
      saveVisibleCardOrder($$('[data-card]', screen.list).map(({ dataset }) => dataset['card'] ?? ''));
      updateMoveButtons(screen.list);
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
  const slots = getVisibleCards().map((card) => new AnalyticsCardFrame(card, () => rebuildCard(card.id)));
  list.append(...slots.map(({ el }) => el));
  updateMoveButtons(list);
  const screen: AnalyticsScreen = {
    host,
    list,
    slots,
    data: getAnalyticsData(),
    abortController: new AbortController(),
    refreshedAt: Date.now(),
  };
  currentScreen = screen;
  const unsubscribe = on('days:closed', () => (screen.isOutdated = true));
  screen.abortController.signal.addEventListener('abort', unsubscribe);
  host.addEventListener('pointerdown', (press) => handleDragStart(screen, press));
  bindButtonClicks(host, screen.abortController.signal, {
    configure: () => openCardVisibilitySheet(redrawCurrentPage),
    help: (_, button) => findCardSlot(button)?.showHelp(),
    fullscreen: (_, button) => findCardSlot(button)?.controller.fullscreen?.(),
    move: (step, arrow) => moveCard(arrow, Number(step) < 0),
    filter(_, button) {
      const slot = findCardSlot(button);
      slot?.card.openFilter?.(getAnalyticsData(), slot.rebuild);
    },
  });
  buildNextCards(screen, INITIAL_CARD_COUNT);
}

function countAssetsWithoutLivePrice(view: LiveView | null): number {
  return view ? Object.values(view.a).filter(({ live }) => !live).length : Infinity;
}

/**
 * Updates the cards with new live prices. Of the charts, normally only that of the portfolio's value is redrawn, so
 * that the others keep the user's zoom and position. All cards are built again after the closing prices of a past day
 * were stored, or when a missing live price has arrived.
 */
function update(live: LiveView): void {
  if (!currentScreen) return;
  // Cards that were built before all live prices had arrived show estimates for today, so they must be built again.
  const hasNewLivePrices = countAssetsWithoutLivePrice(live) < countAssetsWithoutLivePrice(currentScreen.data.live);
  if (!currentScreen.cancelDrag && (hasNewLivePrices || currentScreen.isOutdated)) return redrawCurrentPage();
  forEachSlot(({ controller }) => controller.live?.(live));
  if (currentScreen.cancelDrag || !isOlderThan(currentScreen.refreshedAt, REFRESH_INTERVAL)) return;
  currentScreen.refreshedAt = Date.now();
  const data = getAnalyticsData();
  forEachSlot(({ controller }) => controller.refresh?.(data));
  const { list } = currentScreen;
  requestAnimationFrame(() => fitMarkedTexts(list));
}

function destroy(): void {
  if (!currentScreen) return;
  clearTimeout(currentScreen.buildTimer);
  currentScreen.abortController.abort();
  currentScreen.cancelDrag?.();
  forEachSlot((slot) => slot.saveHeight());
  forEachSlot((slot) => slot.dispose());
  currentScreen = null;
}

views['analytics'] = { render, update, redraw, destroy };
