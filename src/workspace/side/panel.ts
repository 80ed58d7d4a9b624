/** The panel beside the charts: its content, side and width. */
import { requireElement, renderChartToolButton } from '../../charts/widgets/chart-controls';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { closePopoverAnchoredIn } from '../../foundation/ui/menus/popover';
import type { DisposableStore } from '../kit/disposable-store';
import { hasWatchlist, saveWorkspace, workspace } from '../tabs/state';
import type { SidePanelMode } from '../tabs/types';
import { createInstrumentPanel } from './instrument';
import { createInstrumentList } from './instrument-list';
import { createFavouritesPanel, createFeedPanel, hasFeed } from './guest-panels';
import { createPortfolioPanel } from './portfolio/portfolio-table';
import type { SidePanelHost, SidePanelContent, CreateSidePanelContent } from './types';
import { bindWidthDrag } from './width';
import './side.css';
import { el, $ } from '../../foundation/ui/elements';
import { renew } from '../../foundation/ui/reconcile-html';
import { seg } from '../../foundation/ui/choices';

type Offered = readonly [id: SidePanelMode, label: string, start: CreateSidePanelContent];

const WITH_FAVOURITES: readonly [Offered, Offered] = [
  ['list', 'Избранные', createFavouritesPanel],
  ['port', 'Портфель', createPortfolioPanel],
];
const WITHOUT: readonly [Offered, Offered] = [
  ['asset', 'Актив', createInstrumentPanel],
  ['list', 'Список', createInstrumentList],
];
const FEED: Offered = ['voice', 'Ruzer', createFeedPanel];

function offered(): readonly [Offered, ...Offered[]] {
  return [...(hasWatchlist() ? WITH_FAVOURITES : WITHOUT), ...(hasFeed() ? [FEED] : [])];
}

/** Returns the content with a stored id, or the first one if that isn't available. */
function modeFor(side: string): Offered {
  return offered().find(([id]) => id === side) ?? offered()[0];
}

function head(): Markup {
  const modes = offered().map(([id, label]) => [id, T(label)] as const);
  return html`${seg(modes, modeFor(workspace().side)[0], 'wmode')}
    ${hasWatchlist() && renderChartToolButton('winfo', T('Информация об инструменте'), icon('info'))}
    ${renderChartToolButton('wleft', T('Перенести панель на другую сторону'), icon('swap'))}`;
}

export class SidePanel {
  private readonly element = el(html`<aside class="term-side ${hasWatchlist() && 'with-columns'}">
    <i data-tsresize title="${T('Потяните, чтобы изменить ширину панели')}"></i><div class="ts-head"></div></aside>`);
  private shown: { start: CreateSidePanelContent; mode: SidePanelContent; life: DisposableStore } | null = null;

  /** `body` is the element that also contains the charts. */
  constructor(
    private readonly body: HTMLElement,
    private readonly charts: SidePanelHost,
    private readonly life: DisposableStore,
  ) {
    body.append(this.element);
    bindWidthDrag(requireElement(body, '[data-tsresize]'), this.element, life, () => this.place());
    this.draw();
  }

  choose(mode: string): void {
    saveWorkspace({ side: modeFor(mode)[0] });
    this.draw();
  }

  flip(): void {
    saveWorkspace({ side: workspace().side === 'off' ? offered()[0][0] : 'off' });
    this.draw();
  }

  changeSides(): void {
    saveWorkspace({ left: !workspace().left });
    this.place();
  }

  follow(): void {
    this.shown?.mode.follow();
  }

  refresh(): void {
    const mode = this.shown?.mode;
    if (mode?.refresh) mode.refresh();
    else mode?.follow();
  }

  live(): void {
    this.shown?.mode.live?.();
  }

  private place(): void {
    const { side, left, sideW } = workspace();
    this.body.style.setProperty('--side-w', sideW ? `${sideW}px` : null);
    this.body.classList.toggle('side-left', left);
    this.body.classList.toggle('side-off', side === 'off');
    this.element.hidden = side === 'off';
  }

  private draw(): void {
    const { side } = workspace();
    const createContent = side === 'off' ? undefined : modeFor(side)[2];
    this.place();
    renew($('.ts-head', this.element), head());
    if (createContent === this.shown?.start) return;
    this.shown?.life.end();
    this.shown = null;
    if (!createContent) return;
    const disposables = this.life.child();
    const host = this.element.appendChild(el(html`<div class="ts-body"></div>`));
    disposables.add(() => {
      closePopoverAnchoredIn(host);
      host.remove();
    });
    this.shown = { start: createContent, life: disposables, mode: createContent(host, this.charts, disposables) };
  }
}
