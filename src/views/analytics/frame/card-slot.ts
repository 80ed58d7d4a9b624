/**
 * The place of a card on the screen, with its header and content. When the content is built again, the place and the
 * header stay.
 */
import { renderHelpButton, openHelpSheet } from '../../../app/kit/help-sheet';
import { getDisplayCurrency } from '../../../app/rates/display-currency';
import { state } from '../../../app/state';
import { engine } from '../../../diary/engine';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, setInnerHtml } from '../../../foundation/text/markup';
import { preserveFocus } from '../../../foundation/ui/focus';
import type { CardController, AnalyticsCard, AnalyticsData } from '../parts/card';
import { getCardPeriod } from '../parts/card-settings';
import { bindCardControls } from '../parts/controls';
import { renderNoDataMessage } from '../parts/figure-markup';
import { fitMarkedTexts } from '../../../foundation/ui/fit-text';
import { $, setText, createElementFromMarkup, requireElement } from '../../../foundation/ui/elements';

/** After this number of milliseconds, the preparation of a card pauses, so that the page can react. */
const MAX_BLOCKING_MS = 10;

/**
 * The last height of each card's content in pixels, by the card's ID. A card that isn't built yet reserves this height,
 * so that the page doesn't jump.
 */
const cardHeights = new Map<string, number>();

export function getAnalyticsData(): AnalyticsData {
  return { currency: getDisplayCurrency(), live: state.live, dayViews: engine.allViews(state.live) };
}

function renderHeaderButton(attribute: Markup, iconName: string, phrase: string): Markup {
  return html`<button type="button" class="icon-btn sm" ${attribute} aria-label="${T(phrase)}" title="${T(phrase)}">${icon(iconName)}</button>`;
}

function renderCardSlot({ id, title, isWide, help, openFilter, fullscreen }: AnalyticsCard): Markup {
  const height = cardHeights.get(id);
  const buttons = [
    openFilter && renderHeaderButton(html`data-filter`, 'filter', 'Фильтр'),
    fullscreen && renderHeaderButton(html`data-fullscreen`, 'expand', 'Во весь экран'),
    renderHeaderButton(html`data-move="-1"`, 'chevU', 'Выше'),
    renderHeaderButton(html`data-move="1"`, 'chevD', 'Ниже'),
  ];
  return html`<div class="win an-card ${isWide && 'wide'}" data-card="${id}"><section class="card">
    <div class="card-head"><span class="drag-handle" role="img" aria-label="${T('Перетащить')}" title="${T('Перетащить')}">${icon('grip')}</span>
      <div class="an-name"><h2 class="title" data-fit="11">${T(title())}</h2>${help && renderHelpButton(id)}</div>${buttons}</div>
    <div class="an-body waiting" ${height && html`style="min-height:${height}px"`}></div></section></div>`;
}

export class AnalyticsCardFrame {
  readonly el: HTMLElement;
  controller: CardController = {};
  hasBuildStarted = false;
  private abortController = new AbortController();
  private stepTimer: ReturnType<typeof setTimeout> | undefined;

  /**
   * `rebuild` must look up the card's current slot, because a card may call `rebuild` after the screen was rendered
   * again with new slots.
   */
  constructor(
    readonly card: AnalyticsCard,
    readonly rebuild: () => void,
  ) {
    this.el = createElementFromMarkup(renderCardSlot(card));
  }

  private get body(): HTMLElement {
    return requireElement(this.el, '.an-body');
  }

  /**
   * Builds the card's content. The old content stays visible until the new one is ready. If the card throws an error, a
   * note replaces the content.
   */
  build(data: AnalyticsData): void {
    this.hasBuildStarted = true;
    clearTimeout(this.stepTimer);
    const steps = this.card.prepare?.(data) ?? [].values();
    const runSteps = (): void => {
      const deadline = performance.now() + MAX_BLOCKING_MS;
      try {
        let step = steps.next();
        while (!step.done && performance.now() < deadline) step = steps.next();
        if (step.done) this.buildCard(data, step.value);
        else this.stepTimer = setTimeout(runSteps);
      } catch (error) {
        console.error(this.card.id, error);
        setInnerHtml(this.replaceBody(), renderNoDataMessage('Нет данных'));
      }
    };
    runSteps();
  }

  private replaceBody(): HTMLElement {
    this.dispose();
    this.body.replaceWith(createElementFromMarkup(html`<div class="an-body"></div>`));
    return this.body;
  }

  private buildCard(data: AnalyticsData, prepared: unknown): void {
    const { card, rebuild } = this;
    const restoreFocus = preserveFocus(`[data-card="${card.id}"]`);
    const body = this.replaceBody();
    setText($('.title', this.el), T(card.title()));
    const cardContext = {
      ...data,
      id: card.id,
      body,
      period: getCardPeriod(card.id),
      signal: this.abortController.signal,
      rebuild,
    };
    bindCardControls(cardContext);
    this.controller = card.build(cardContext, prepared);
    // Texts are fitted in the next frame, so that the browser computes the layout only once for all cards that were
    // built before.
    requestAnimationFrame(() => fitMarkedTexts(body));
    restoreFocus();
  }

  showHelp(): void {
    const paragraphs = this.card.help?.map(([lead, text]) => [T(lead), T(text)] as const);
    openHelpSheet(T(this.card.title()), paragraphs ?? []);
  }

  saveHeight(): void {
    const { height } = this.body.getBoundingClientRect();
    if (height > 0) cardHeights.set(this.card.id, height);
  }

  dispose(): void {
    clearTimeout(this.stepTimer);
    this.abortController.abort();
    this.abortController = new AbortController();
    this.controller = {};
  }
}
