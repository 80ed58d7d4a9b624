/** The panel beside the charts: its content, its width, and whether it is on the left or the right. */
import { renderChartToolButton } from '../../charts/widgets/chart-controls';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { closePopoverAnchoredIn } from '../../foundation/ui/menus/popover';
import type { DisposableStore } from '../kit/disposable-store';
import { isDesktopApp, saveWorkspace, getWorkspaceState } from '../tabs/workspace-state';
import type { SidePanelMode } from '../tabs/types';
import { createInstrumentPanel } from './instrument-panel';
import { createInstrumentList } from './instrument-list';
import { createFavouritesPanel, createCommunityFeedPanel, isCommunityFeedAvailable } from './favourites-and-feed';
import { createPortfolioPanel } from './portfolio/portfolio-table';
import type { SidePanelHost, SidePanelContent, CreateSidePanelContent } from './types';
import { enableSidePanelResizing } from './side-panel-width';
import './side.css';
import { createElementFromMarkup, $, requireElement } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { renderSegmentedControl } from '../../foundation/ui/choices';

type SidePanelChoice = readonly [id: SidePanelMode, label: string, start: CreateSidePanelContent];

const DESKTOP_CHOICES: readonly [SidePanelChoice, SidePanelChoice] = [
  ['list', 'Избранные', createFavouritesPanel],
  ['port', 'Портфель', createPortfolioPanel],
];
const BROWSER_CHOICES: readonly [SidePanelChoice, SidePanelChoice] = [
  ['asset', 'Актив', createInstrumentPanel],
  ['list', 'Список', createInstrumentList],
];
const FEED_CHOICE: SidePanelChoice = ['voice', 'Ruzer', createCommunityFeedPanel];

function getAvailableChoices(): readonly [SidePanelChoice, ...SidePanelChoice[]] {
  return [
    ...(isDesktopApp() ? DESKTOP_CHOICES : BROWSER_CHOICES),
    ...(isCommunityFeedAvailable() ? [FEED_CHOICE] : []),
  ];
}

/** Returns the side panel's content with the id `side`, or the first available one if there is none with this id. */
function findChoice(side: string): SidePanelChoice {
  return getAvailableChoices().find(([id]) => id === side) ?? getAvailableChoices()[0];
}

function renderHeader(): Markup {
  const modes = getAvailableChoices().map(([id, label]) => [id, T(label)] as const);
  return html`${renderSegmentedControl(modes, findChoice(getWorkspaceState().side)[0], 'wmode')}
    ${isDesktopApp() && renderChartToolButton('winfo', T('Информация об инструменте'), icon('info'))}
    ${renderChartToolButton('wleft', T('Перенести панель на другую сторону'), icon('swap'))}`;
}

export class SidePanel {
  private readonly element = createElementFromMarkup(html`<aside class="term-side ${isDesktopApp() && 'with-columns'}">
    <i data-tsresize title="${T('Потяните, чтобы изменить ширину панели')}"></i><div class="ts-head"></div></aside>`);
  private shownContent: { start: CreateSidePanelContent; mode: SidePanelContent; life: DisposableStore } | null = null;

  /** `body` is the element that contains the charts. The side panel is added to it. */
  constructor(
    private readonly body: HTMLElement,
    private readonly charts: SidePanelHost,
    private readonly disposables: DisposableStore,
  ) {
    body.append(this.element);
    enableSidePanelResizing(requireElement(body, '[data-tsresize]'), this.element, disposables, () =>
      this.applyPosition(),
    );
    this.draw();
  }

  setMode(mode: string): void {
    saveWorkspace({ side: findChoice(mode)[0] });
    this.draw();
  }

  toggle(): void {
    saveWorkspace({ side: getWorkspaceState().side === 'off' ? getAvailableChoices()[0][0] : 'off' });
    this.draw();
  }

  switchSide(): void {
    saveWorkspace({ left: !getWorkspaceState().left });
    this.applyPosition();
  }

  onActiveChartChange(): void {
    this.shownContent?.mode.onActiveChartChange();
  }

  refresh(): void {
    const mode = this.shownContent?.mode;
    if (mode?.refresh) mode.refresh();
    else mode?.onActiveChartChange();
  }

  updatePrices(): void {
    this.shownContent?.mode.updatePrices?.();
  }

  private applyPosition(): void {
    const { side, left, sideW } = getWorkspaceState();
    this.body.style.setProperty('--side-w', sideW ? `${sideW}px` : null);
    this.body.classList.toggle('side-left', left);
    this.body.classList.toggle('side-off', side === 'off');
    this.element.hidden = side === 'off';
  }

  private draw(): void {
    const { side } = getWorkspaceState();
    const createContent = side === 'off' ? undefined : findChoice(side)[2];
    this.applyPosition();
    reconcileHtml($('.ts-head', this.element), renderHeader());
    if (createContent === this.shownContent?.start) return;
    this.shownContent?.life.dispose();
    this.shownContent = null;
    if (!createContent) return;
    const disposables = this.disposables.createChild();
    const host = this.element.appendChild(createElementFromMarkup(html`<div class="ts-body"></div>`));
    disposables.add(() => {
      closePopoverAnchoredIn(host);
      host.remove();
    });
    this.shownContent = {
      start: createContent,
      life: disposables,
      mode: createContent(host, this.charts, disposables),
    };
  }
}
