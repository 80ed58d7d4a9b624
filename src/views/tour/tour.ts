/** A short tour of the app for new users. It highlights one element at a time and explains it on a card. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { html } from '../../foundation/text/markup';
import { restoreFocus, trapFocus } from '../../foundation/ui/focus';
import { getTourCardPosition, getTourCardWidth, getSpotlightBounds } from './tour-position';
import { findTourTarget, type TourStep, TOUR_STEPS } from './tour-steps';
import './tour.css';
import { createElementFromMarkup, hasFinePointer, getTopSafeAreaInset, $ } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

const DELAYS = { menu: 320, layout: 60, fade: 260 };
/**
 * The space in pixels that the header and the tab bar may cover. An element that extends into it is scrolled to the
 * middle of the window.
 */
const BAR_HEIGHTS = { top: 60, bottom: 90 };
/** How far the frame extends beyond the highlighted element, in pixels. */
const FRAME_WIDTH = 8;
const DEFAULT_CARD_HEIGHT = 150;

interface RunningTour {
  layer: HTMLElement;
  spot: HTMLElement;
  card: HTMLElement;
  steps: readonly TourStep[];
  stepIndex: number;
  hasOpenedMenu: boolean;
  opener: Element | null;
  timer?: ReturnType<typeof setTimeout>;
}

let runningTour: RunningTour | null = null;

/** Calls a function after a pause. An earlier function that is still waiting isn't called any more. */
function runAfter(activeTour: RunningTour, ms: number, callback: () => void): void {
  clearTimeout(activeTour.timer);
  activeTour.timer = setTimeout(callback, ms);
}

function setPixels({ style }: HTMLElement, measures: object): void {
  for (const [name, px] of Object.entries(measures)) style.setProperty(name, `${px}px`);
}

/**
 * Scrolls the top of an element into view if the page's header hides it, even if its bottom then doesn't fit on the
 * page.
 */
function uncoverTop(element: HTMLElement): void {
  const page = element.closest('#view');
  if (!page) return;
  const hiddenHeight = page.getBoundingClientRect().top + FRAME_WIDTH - element.getBoundingClientRect().top;
  if (hiddenHeight > 0) page.scrollBy(0, -hiddenHeight);
}

function positionCard(): void {
  const step = runningTour?.steps[runningTour.stepIndex];
  const element = step && findTourTarget(step);
  if (!runningTour || !element) return;
  // The page's header may hide the element after the window was resized or rotated.
  uncoverTop(element);
  const target = element.getBoundingClientRect();
  const { layer, spot, card } = runningTour;
  setPixels(spot, getSpotlightBounds(target));
  setPixels(card, { width: getTourCardWidth(innerWidth) });
  const { above: isAbove, ...position } = getTourCardPosition(target, card.offsetHeight || DEFAULT_CARD_HEIGHT, {
    width: innerWidth,
    height: innerHeight,
    above: getTopSafeAreaInset(),
  });
  setPixels(card, position);
  card.classList.toggle('above', isAbove);
  // Reading the position forces a layout, so that the card appears in its place without an animation. Only moves
  // between steps are animated.
  void card.offsetTop;
  layer.classList.add('placed');
  if (!card.contains(document.activeElement)) $('[data-tour="next"]', card)?.focus({ preventScroll: true });
}

/**
 * Opens or closes the side menu if the step needs it. Returns true if the menu is now moving. The step must then be
 * shown later.
 */
function toggleMenu(activeTour: RunningTour, { isInMenu }: TourStep): boolean {
  if (isInMenu ? app.drawer.isOpen() : !activeTour.hasOpenedMenu) return false;
  activeTour.hasOpenedMenu = Boolean(isInMenu);
  if (isInMenu) app.drawer.open();
  else app.drawer.close();
  return true;
}

function renderStep({ card, stepIndex, steps }: RunningTour, { title, text, mouseText }: TourStep): void {
  const stepText = (hasFinePointer() && mouseText) || text;
  reconcileHtml(
    card,
    html`<p class="hint">${T('{a} из {b}', { a: stepIndex + 1, b: steps.length })}</p><h2 class="title" id="tour-title">${T(title)}</h2><p class="tour-text">${T(stepText)}</p>
    <div class="tour-buttons"><button type="button" class="btn plain sm" data-tour="skip">${T('Пропустить')}</button>
    <button type="button" class="btn primary sm" data-tour="next">${stepIndex === steps.length - 1 ? T('Готово') : T('Далее')}</button></div>`,
  );
}

function showStep(activeTour: RunningTour): void {
  const step = activeTour.steps[activeTour.stepIndex];
  if (!step) return close();
  if (toggleMenu(activeTour, step)) {
    activeTour.layer.classList.remove('placed');
    return runAfter(activeTour, DELAYS.menu, () => showStep(activeTour));
  }
  const target = findTourTarget(step);
  if (!target) return showNextStep(activeTour);
  const { top, bottom } = target.getBoundingClientRect();
  if (top < BAR_HEIGHTS.top || bottom > innerHeight - BAR_HEIGHTS.bottom) target.scrollIntoView({ block: 'center' });
  uncoverTop(target);
  renderStep(activeTour, step);
  runAfter(activeTour, DELAYS.layout, positionCard);
}

function showNextStep(activeTour: RunningTour): void {
  activeTour.stepIndex++;
  showStep(activeTour);
}

function handleClick({ target }: Event): void {
  // Clicks are ignored while the side menu moves, because the user would skip a step without having seen it.
  if (!runningTour?.layer.classList.contains('placed') || !(target instanceof Element)) return;
  if (target.closest('[data-tour="skip"]')) close();
  else if (target.closest('[data-tour="next"]') || !runningTour.card.contains(target)) showNextStep(runningTour);
}

function handleKey(event: KeyboardEvent): void {
  if (event.key === 'Tab' && runningTour) trapFocus(runningTour.card, event);
  if (event.key !== 'Escape') return;
  event.preventDefault();
  close();
}

/** Starts the tour. Unless `isForced` is true, it starts only if the user has never finished or skipped it. */
function start(isForced = false): void {
  if (runningTour || (!isForced && engine.get()?.settings.tourDone)) return;
  if (app.view !== 'overview') app.go('overview');
  $('#view')?.scrollTo(0, 0);
  const steps = TOUR_STEPS.filter(
    (step) => (step.isInMenu || findTourTarget(step)) && (native.available || !step.needsInstalledApp),
  );
  const layer = createElementFromMarkup(html`<div class="tour no-swipe" data-more-presses></div>`);
  const spot = createElementFromMarkup(html`<div class="tour-spot"></div>`);
  const card = createElementFromMarkup(
    html`<section class="tour-card" role="dialog" aria-modal="true" aria-live="polite" aria-labelledby="tour-title" tabindex="-1"></section>`,
  );
  layer.append(spot, card);
  layer.addEventListener('click', handleClick);
  document.body.append(layer);
  addEventListener('resize', positionCard);
  addEventListener('keydown', handleKey, true);
  runningTour = { layer, spot, card, steps, stepIndex: 0, hasOpenedMenu: false, opener: document.activeElement };
  requestAnimationFrame(() => layer.classList.toggle('show', runningTour?.layer === layer));
  showStep(runningTour);
}

function close(): void {
  if (!runningTour) return;
  const { layer, timer, hasOpenedMenu, opener } = runningTour;
  runningTour = null;
  clearTimeout(timer);
  removeEventListener('resize', positionCard);
  removeEventListener('keydown', handleKey, true);
  const settings = engine.get()?.settings;
  if (settings) settings.tourDone = true;
  app.save();
  if (hasOpenedMenu) app.drawer.close();
  // The tour has scrolled the page to show its elements, so the page returns to its top.
  $('#view')?.scrollTo(0, 0);
  layer.classList.remove('show');
  restoreFocus(layer, opener);
  setTimeout(() => layer.remove(), DELAYS.fade);
}

export const tour = { start, close, isOpen: (): boolean => runningTour !== null };
QZ.tour = tour;
