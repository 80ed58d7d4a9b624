/** A short tour of the app for new users. It highlights one element at a time and explains it on a card. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { html } from '../../foundation/text/markup';
import { restoreFocus, trapFocus } from '../../foundation/ui/focus';
import { getTourCardPosition, getTourCardWidth, getSpotlightBounds } from './place';
import { findTourTarget, type TourStep, STEPS } from './steps';
import './tour.css';
import { el, hasFinePointer, getTopInset, $ } from '../../foundation/ui/elements';
import { renew } from '../../foundation/ui/reconcile-html';

const WAIT = { menu: 320, layout: 60, fade: 260 };
/** The height of the header and the tab bar, in pixels. */
const BARS = { top: 60, bottom: 90 };
/** How far the frame extends beyond the highlighted element, in pixels. */
const FRAME = 8;
const UNMEASURED = 150;

interface Showing {
  layer: HTMLElement;
  spot: HTMLElement;
  card: HTMLElement;
  steps: readonly TourStep[];
  at: number;
  openedMenu: boolean;
  opener: Element | null;
  timer?: ReturnType<typeof setTimeout>;
}

let showing: Showing | null = null;

/** Calls a function after a pause. It replaces an earlier call that is still waiting. */
function after(activeTour: Showing, ms: number, callback: () => void): void {
  clearTimeout(activeTour.timer);
  activeTour.timer = setTimeout(callback, ms);
}

function setPixels({ style }: HTMLElement, measures: object): void {
  for (const [name, px] of Object.entries(measures)) style.setProperty(name, `${px}px`);
}

/**
 * Scrolls the top of an element into view if the page's header hides it. An element taller than the page is read from
 * its top.
 */
function uncoverHead(element: HTMLElement): void {
  const page = element.closest('#view');
  if (!page) return;
  const hiddenHeight = page.getBoundingClientRect().top + FRAME - element.getBoundingClientRect().top;
  if (hiddenHeight > 0) page.scrollBy(0, -hiddenHeight);
}

function place(): void {
  const step = showing?.steps[showing.at];
  const element = step && findTourTarget(step);
  if (!showing || !element) return;
  // The window may have been resized or rotated.
  uncoverHead(element);
  const target = element.getBoundingClientRect();
  const { layer, spot, card } = showing;
  setPixels(spot, getSpotlightBounds(target));
  setPixels(card, { width: getTourCardWidth(innerWidth) });
  const { above: isAbove, ...position } = getTourCardPosition(target, card.offsetHeight || UNMEASURED, {
    width: innerWidth,
    height: innerHeight,
    above: getTopInset(),
  });
  setPixels(card, position);
  card.classList.toggle('above', isAbove);
  // Reading the position forces a layout, so that the card appears in its place without an animation. Only moves
  // between steps are animated.
  void card.offsetTop;
  layer.classList.add('placed');
  if (!card.contains(document.activeElement)) $('[data-tour="next"]', card)?.focus({ preventScroll: true });
}

/** Opens or closes the side menu for a step. Returns whether the menu is moving. */
function moveMenu(activeTour: Showing, { inMenu: isInMenu }: TourStep): boolean {
  if (isInMenu ? app.drawer.isOpen() : !activeTour.openedMenu) return false;
  activeTour.openedMenu = Boolean(isInMenu);
  if (isInMenu) app.drawer.open();
  else app.drawer.close();
  return true;
}

function tell({ card, at: stepIndex, steps }: Showing, { title, text, byMouse: mouseText }: TourStep): void {
  const stepText = (hasFinePointer() && mouseText) || text;
  renew(
    card,
    html`<p class="hint">${T('{a} из {b}', { a: stepIndex + 1, b: steps.length })}</p><h2 class="title" id="tour-title">${T(title)}</h2><p class="tour-text">${T(stepText)}</p>
    <div class="tour-buttons"><button type="button" class="btn plain sm" data-tour="skip">${T('Пропустить')}</button>
    <button type="button" class="btn primary sm" data-tour="next">${stepIndex === steps.length - 1 ? T('Готово') : T('Далее')}</button></div>`,
  );
}

function show(activeTour: Showing): void {
  const step = activeTour.steps[activeTour.at];
  if (!step) return close();
  if (moveMenu(activeTour, step)) {
    activeTour.layer.classList.remove('placed');
    return after(activeTour, WAIT.menu, () => show(activeTour));
  }
  const target = findTourTarget(step);
  if (!target) return next(activeTour);
  const { top, bottom } = target.getBoundingClientRect();
  if (top < BARS.top || bottom > innerHeight - BARS.bottom) target.scrollIntoView({ block: 'center' });
  uncoverHead(target);
  tell(activeTour, step);
  after(activeTour, WAIT.layout, place);
}

function next(activeTour: Showing): void {
  activeTour.at++;
  show(activeTour);
}

function press({ target }: Event): void {
  // Clicks are ignored while the side menu moves, because the user would skip a step without having seen it.
  if (!showing?.layer.classList.contains('placed') || !(target instanceof Element)) return;
  if (target.closest('[data-tour="skip"]')) close();
  else if (target.closest('[data-tour="next"]') || !showing.card.contains(target)) next(showing);
}

function keys(event: KeyboardEvent): void {
  if (event.key === 'Tab' && showing) trapFocus(showing.card, event);
  if (event.key !== 'Escape') return;
  event.preventDefault();
  close();
}

/** Starts the tour. It runs only once automatically; with `isForced` it always starts. */
function start(isForced = false): void {
  if (showing || (!isForced && engine.get()?.settings.tourDone)) return;
  if (app.view !== 'overview') app.go('overview');
  $('#view')?.scrollTo(0, 0);
  const steps = STEPS.filter((step) => (step.inMenu || findTourTarget(step)) && (native.available || !step.installed));
  const layer = el(html`<div class="tour no-swipe" data-more-presses></div>`);
  const spot = el(html`<div class="tour-spot"></div>`);
  const card = el(
    html`<section class="tour-card" role="dialog" aria-modal="true" aria-live="polite" aria-labelledby="tour-title" tabindex="-1"></section>`,
  );
  layer.append(spot, card);
  layer.addEventListener('click', press);
  document.body.append(layer);
  addEventListener('resize', place);
  addEventListener('keydown', keys, true);
  showing = { layer, spot, card, steps, at: 0, openedMenu: false, opener: document.activeElement };
  requestAnimationFrame(() => layer.classList.toggle('show', showing?.layer === layer));
  show(showing);
}

function close(): void {
  if (!showing) return;
  const { layer, timer, openedMenu: hasOpenedMenu, opener } = showing;
  showing = null;
  clearTimeout(timer);
  removeEventListener('resize', place);
  removeEventListener('keydown', keys, true);
  const settings = engine.get()?.settings;
  if (settings) settings.tourDone = true;
  app.save();
  if (hasOpenedMenu) app.drawer.close();
  // The tour has scrolled the page to its steps.
  $('#view')?.scrollTo(0, 0);
  layer.classList.remove('show');
  restoreFocus(layer, opener);
  setTimeout(() => layer.remove(), WAIT.fade);
}

export const tour = { start, close, isOpen: (): boolean => showing !== null };
QZ.tour = tour;
