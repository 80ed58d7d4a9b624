/** The row of tabs: the diary, and then the open instruments with their change of the day. */
import { renderNetworkIndicator, updateNetworkIndicators } from '../../app/frame/network-status';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { formatPercentChange } from '../kit/price-change';
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import { ElementTextUpdater } from '../kit/text-updater';
import { type InstrumentInfo, getInstrumentInfo, getInstrumentPriceTextAndChange } from '../tabs/instrument-info';
import { getWorkspaceState } from '../tabs/workspace-state';
import type { WorkspaceTab } from '../tabs/types';
import { MarketPollingSubscription } from '../tabs/market-polling-subscription';
import './tab-strip.css';
import { vibrate, $, $$, createElementFromMarkup } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

interface TabStripHooks {
  activate(id: string | null): void;
  close(id: string): void;
  add(): void;
}

function getActiveInstrument({ cells, act }: WorkspaceTab): InstrumentInfo | null {
  const cell = cells[act] ?? cells[0];
  return cell ? getInstrumentInfo(cell) : null;
}

function renderTab({ id, cells }: WorkspaceTab, instrument: InstrumentInfo | null): Markup {
  const on = id === getWorkspaceState().cur;
  const title = `${instrument?.title ?? '—'}${cells.length > 1 ? ` +${cells.length - 1}` : ''}`;
  const tooltip = [instrument?.title, instrument?.name].filter(Boolean).join(' · ');
  return html`<div class="wtab ${on && 'active'}" data-wtab="${id}" title="${tooltip}">
    <button type="button" role="tab" id="wtab-${id}" aria-selected="${String(on)}">${instrument?.coin('xs')}<b class="ell">${title}</b><span data-wch="${id}"><small></small></span></button>
    <button type="button" data-wclose="${id}" data-more-presses aria-label="${T('Закрыть вкладку')}">${icon('close')}</button></div>`;
}

/**
 * Renders an empty element with the role `tablist`, which refers to the tabs with `aria-owns`. The row of tabs can't
 * have this role itself, because it also contains other buttons.
 */
function renderTabList(tabs: readonly WorkspaceTab[]): Markup {
  const ids = ['wtab', ...tabs.map(({ id }) => `wtab-${id}`)].join(' ');
  return html`<div role="tablist" aria-owns="${ids}"></div>`;
}

export class TabStrip {
  readonly element = createElementFromMarkup(
    html`<div class="wtabs no-swipe" id="wtabs"><div class="wtabs-row"></div></div>`,
  );
  /**
   * Keeps the prices of the tabs' instruments up to date. Without regular requests, a tab could still show yesterday's
   * price change as today's.
   */
  private readonly polledMarkets = new MarketPollingSubscription();
  private readonly changeUpdaters = new Map<Element, () => void>();
  /** The texts of tabs that are scrolled out of view. They aren't updated. */
  private readonly hiddenTexts = new WeakSet<Element>();
  private readonly visibilityObserver = new IntersectionObserver((entries) => this.onVisibilityChange(entries));

  constructor(private readonly hooks: TabStripHooks) {
    const { element } = this;
    element.addEventListener('click', (event) => this.onClick(event));
    element.addEventListener('auxclick', (event) => {
      const id = event.button === 1 && findClosestTarget(event, '[data-wtab]')?.dataset['wtab'];
      if (!id) return;
      event.preventDefault();
      hooks.close(id);
    });
    const scrollSideways = (event: WheelEvent): void => {
      if (Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return;
      event.preventDefault();
      $('.wtabs-list', element)?.scrollBy(event.deltaY, 0);
    };
    element.addEventListener('wheel', scrollSideways, { passive: false });
  }

  draw(): void {
    const { element } = this;
    const { tabs, cur } = getWorkspaceState();
    const instruments = tabs.map(getActiveInstrument);
    const isDiaryActive = cur === null;
    reconcileHtml(
      element.firstElementChild,
      html`${renderTabList(tabs)}<button type="button" class="wtab ${isDiaryActive && 'active'}" role="tab" id="wtab" aria-selected="${String(isDiaryActive)}" data-wtab="">${icon('overview')}<b>${T('Дневник')}</b></button>
        <div class="wtabs-list">${tabs.map((tab, i) => renderTab(tab, instruments[i] ?? null))}</div>
        <button type="button" data-wadd aria-label="${T('Открыть график')}" title="${T('Открыть график')}">${icon('plus')}</button>${renderNetworkIndicator()}`,
    );
    element.classList.toggle('wtabs-home', isDiaryActive);
    this.visibilityObserver.disconnect();
    this.changeUpdaters.clear();
    for (const [i, place] of $$('[data-wch] small', element).entries()) this.trackChange(place, instruments[i]);
    this.polledMarkets.set(instruments.flatMap((instrument) => instrument?.market ?? []));
    updateNetworkIndicators();
    this.scrollToActiveTab();
  }

  scrollToActiveTab(): void {
    $('.wtabs-list .active', this.element)?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }

  updatePrices(): void {
    for (const [element, updateText] of this.changeUpdaters) if (!this.hiddenTexts.has(element)) updateText();
  }

  private trackChange(element: Element, instrument: InstrumentInfo | null | undefined): void {
    const changeText = new ElementTextUpdater(element);
    const updateText = (): void =>
      changeText.write(...formatPercentChange(instrument && getInstrumentPriceTextAndChange(instrument).ch));
    updateText();
    this.changeUpdaters.set(element, updateText);
    this.visibilityObserver.observe(element);
  }

  private onVisibilityChange(entries: readonly IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting } of entries) {
      if (isIntersecting) this.hiddenTexts.delete(target);
      else this.hiddenTexts.add(target);
    }
    this.updatePrices();
  }

  private onClick(event: MouseEvent): void {
    const clickedElement = findClosestTarget(event, '[data-wclose], [data-wadd], [data-wtab]');
    if (!clickedElement) return;
    const { wclose, wtab } = clickedElement.dataset;
    vibrate();
    if (wclose !== undefined) this.hooks.close(wclose);
    else if (wtab !== undefined) this.hooks.activate(wtab || null);
    else this.hooks.add();
  }
}
