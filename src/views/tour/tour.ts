/** A short walk over the app for a new person: one thing is lit at a time, and a card says what it is. */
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
/** What the header and the tab bar take of the window. */
const BARS = { top: 60, bottom: 90 };
/** How far the frame reaches beyond what is lit, its line included. */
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

/** One wait at a time: what the step before was waiting for is void. */
function after(now: Showing, ms: number, work: () => void): void {
  clearTimeout(now.timer);
  now.timer = setTimeout(work, ms);
}

function setPixels({ style }: HTMLElement, measures: object): void {
  for (const [name, px] of Object.entries(measures)) style.setProperty(name, `${px}px`);
}

/** What is taller than the page is read from its head, which the page's header would hide. */
function uncoverHead(element: HTMLElement): void {
  const page = element.closest('#view');
  if (!page) return;
  const hidden = page.getBoundingClientRect().top + FRAME - element.getBoundingClientRect().top;
  if (hidden > 0) page.scrollBy(0, -hidden);
}

function place(): void {
  const step = showing?.steps[showing.at];
  const element = step && findTourTarget(step);
  if (!showing || !element) return;
  // The window may have been turned.
  uncoverHead(element);
  const lit = element.getBoundingClientRect();
  const { layer, spot, card } = showing;
  setPixels(spot, getSpotlightBounds(lit));
  setPixels(card, { width: getTourCardWidth(innerWidth) });
  const { above, ...corner } = getTourCardPosition(lit, card.offsetHeight || UNMEASURED, {
    width: innerWidth,
    height: innerHeight,
    above: getTopInset(),
  });
  setPixels(card, corner);
  card.classList.toggle('above', above);
  // Coming out of hiding they appear in their place; only from one place to the next do they glide.
  void card.offsetTop;
  layer.classList.add('placed');
  if (!card.contains(document.activeElement)) $('[data-tour="next"]', card)?.focus({ preventScroll: true });
}

/** Whether the side menu has begun to slide. */
function moveMenu(now: Showing, { inMenu }: TourStep): boolean {
  if (inMenu ? app.drawer.isOpen() : !now.openedMenu) return false;
  now.openedMenu = Boolean(inMenu);
  if (inMenu) app.drawer.open();
  else app.drawer.close();
  return true;
}

function tell({ card, at, steps }: Showing, { title, text, byMouse }: TourStep): void {
  const words = (hasFinePointer() && byMouse) || text;
  renew(
    card,
    html`<p class="hint">${T('{a} из {b}', { a: at + 1, b: steps.length })}</p><h2 class="title" id="tour-title">${T(title)}</h2><p class="tour-text">${T(words)}</p>
    <div class="tour-buttons"><button type="button" class="btn plain sm" data-tour="skip">${T('Пропустить')}</button>
    <button type="button" class="btn primary sm" data-tour="next">${at === steps.length - 1 ? T('Готово') : T('Далее')}</button></div>`,
  );
}

function show(now: Showing): void {
  const step = now.steps[now.at];
  if (!step) return close();
  if (moveMenu(now, step)) {
    now.layer.classList.remove('placed');
    return after(now, WAIT.menu, () => show(now));
  }
  const lit = findTourTarget(step);
  if (!lit) return next(now);
  const { top, bottom } = lit.getBoundingClientRect();
  if (top < BARS.top || bottom > innerHeight - BARS.bottom) lit.scrollIntoView({ block: 'center' });
  uncoverHead(lit);
  tell(now, step);
  after(now, WAIT.layout, place);
}

function next(now: Showing): void {
  now.at++;
  show(now);
}

function press({ target }: Event): void {
  // While the menu slides nothing is to be read: a tap then would pass over a step unseen.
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

/** Once by itself; with `force` whenever it is asked for. */
function start(force = false): void {
  if (showing || (!force && engine.get()?.settings.tourDone)) return;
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
  const { layer, timer, openedMenu, opener } = showing;
  showing = null;
  clearTimeout(timer);
  removeEventListener('resize', place);
  removeEventListener('keydown', keys, true);
  const settings = engine.get()?.settings;
  if (settings) settings.tourDone = true;
  app.save();
  if (openedMenu) app.drawer.close();
  // It had scrolled to what it showed: the page begins with the total.
  $('#view')?.scrollTo(0, 0);
  layer.classList.remove('show');
  restoreFocus(layer, opener);
  setTimeout(() => layer.remove(), WAIT.fade);
}

export const tour = { start, close, isOpen: (): boolean => showing !== null };
QZ.tour = tour;
