/**
 * The alerts board with all rules, the history and the settings. It can be shown in any element, such as a sheet or a
 * side panel.
 */
import type { AlertTarget } from '../../charts/widgets/annotations/reference-lines';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { NumberFields } from '../../forms/fields/number-field';
import { on } from '../../foundation/bus';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { deleteAlertRule, setAlertRuleEnabled } from '../edits/save-rules';
import { addSharpPortfolioMoveAlert, updateHeldAssetPriceAlert } from '../edits/presets';
import { clearAlertHistory, getAlertHistory, markAlertsAsRead } from '../firing/alert-history';
import {
  requestNotificationPermissionIfNeeded,
  requestNotificationPermission,
} from '../firing/notification-permission';
import { setContinuousMonitoring } from '../host-job/sync-rules';
import { isContinuousMonitoringOn } from '../host-job/continuous-monitoring';
import { findAlertChart } from '../rules/alert-chart';
import { listEnabledIndividualAlertRules, findAlertRule } from '../rules/rule-list';
import { findHeldAssetPriceAlert } from '../rules/held-asset-moves';
import { describeAlertRule } from '../rules/rule-texts';
import { renderAlertHistoryList, renderAlertRulesList } from './board-lists';
import { AlertSettingsTab } from './alert-settings-tab';
import { openDrawingAlertForm } from './drawing-alert-form';
import { openAlertForm } from './rule-form';
import { vibrate, createElementFromMarkup } from '../../foundation/ui/elements';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { renderSegmentedControl } from '../../foundation/ui/choices';

export type BoardTab = 'active' | 'history' | 'setup';

export interface BoardOptions {
  tab?: BoardTab;
  /**
   * Whether the board shows only the rules and the history, without the settings. Such a board marks the history as
   * read shortly after showing it.
   */
  compact?: boolean;
  /**
   * Opens a chart when the user clicks a rule or an entry of the history. A rule without a chart opens its form. If
   * this option is missing, every rule opens its form, and entries can't be clicked.
   */
  open?(chart: AlertTarget, event: MouseEvent): void;
  /**
   * Called when the user clicks the button that adds a rule, at the end of the list of rules. Without this option, the
   * list has no such button.
   */
  add?(redraw: () => void): void;
  onTab?(tab: BoardTab): void;
  /** Called after the user has enabled, disabled or deleted a rule with the buttons in the list of rules. */
  changed?(): void;
}

const REDRAW_DELAY = 120;
const MARK_READ_DELAY = 1500;

const formatWithCount = (name: string, count: number): string => (count > 0 ? `${name} · ${count}` : name);

function getTabLabel(tab: BoardTab): string {
  if (tab === 'active') return formatWithCount(T('Активные'), listEnabledIndividualAlertRules().length);
  return tab === 'history'
    ? formatWithCount(T('История'), getAlertHistory().filter(({ read }) => !read).length)
    : T('Настройка');
}

function openRuleForm({ id, type }: StoredAlertRule, onDone: () => void): void {
  if (type === 'liq') QZ.liq?.ruleForm?.(id, onDone);
  else if (type === 'mkDiff' || type === 'mkEtf') QZ.mkAlerts?.form(type, onDone);
  else if (type === 'draw') openDrawingAlertForm(id, onDone);
  else openAlertForm(id, onDone);
}

export class AlertBoard {
  private readonly tabs: readonly BoardTab[];
  private currentTab: BoardTab;
  /** The board has an element of its own, because the owner of `root` may replace its content. */
  private readonly element = createElementFromMarkup(html`<div class="alert-board"></div>`);
  private readonly numberFields = new NumberFields(this.element, () => this.draw());
  private readonly setupTab = new AlertSettingsTab(this.numberFields);
  private readonly stopListening = on(
    'alerts:changed',
    () => (this.redrawTimer ??= setTimeout(this.draw, REDRAW_DELAY)),
  );
  private readonly eventsController = new AbortController();
  private redrawTimer: ReturnType<typeof setTimeout> | undefined;
  private markReadTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly root: HTMLElement,
    private readonly options: BoardOptions = {},
  ) {
    this.tabs = options.compact ? ['active', 'history'] : ['active', 'history', 'setup'];
    this.currentTab = this.tabs.find((tab) => tab === options.tab) ?? 'active';
    const { signal } = this.eventsController;
    this.element.addEventListener('click', (event) => void this.handleClick(event), { signal });
    this.element.addEventListener(
      'change',
      ({ target }) => this.setupTab.saveThreshold((target as Element).id) && this.draw(),
      {
        signal,
      },
    );
    root.replaceChildren(this.element);
    this.draw();
  }

  tab = (): BoardTab => this.currentTab;

  draw = (): void => {
    this.stopTimers();
    if (!this.element.isConnected || this.eventsController.signal.aborted) return;
    const tabs = renderSegmentedControl(
      this.tabs.map((tab) => [tab, getTabLabel(tab)]),
      this.currentTab,
      'tab',
    );
    this.numberFields.draw(
      html`<div class="alert-tabs">${tabs}</div><div data-shown="${this.currentTab}">${this.renderBody()}</div>`,
    );
    if (this.options.compact && this.currentTab === 'history')
      this.markReadTimer = setTimeout(markAlertsAsRead, MARK_READ_DELAY);
  };

  /** Stops all updates. The content stays in the page. */
  destroy = (): void => {
    this.stopListening();
    this.eventsController.abort();
    this.stopTimers();
  };

  private stopTimers(): void {
    clearTimeout(this.markReadTimer);
    clearTimeout(this.redrawTimer);
    this.redrawTimer = undefined;
  }

  private renderBody(): Markup {
    if (this.currentTab === 'active') return renderAlertRulesList(this.options.add !== undefined);
    return this.currentTab === 'history'
      ? renderAlertHistoryList(this.options.open !== undefined)
      : this.setupTab.render();
  }

  private async handleClick(event: MouseEvent): Promise<void> {
    const button = (event.target as Element).closest('button');
    const { tab, alert } = button?.dataset ?? {};
    const row = button?.closest<HTMLElement>('.alert-row')?.dataset;
    const rule = row?.['rule'] ? findAlertRule(row['rule']) : null;
    const entry = getAlertHistory().find(({ id }) => id === row?.['entry']);
    if (tab) return this.showTab(tab as BoardTab);
    if (!alert) return;
    if (rule) await this.runRuleAction(alert, rule, event);
    else if (row) this.openChart(entry ? findAlertChart(entry) : null, event);
    else await this.runAction(alert);
    this.draw();
  }

  private showTab(tab: BoardTab): void {
    vibrate();
    this.currentTab = tab;
    this.root.scrollTop = 0;
    this.draw();
    this.options.onTab?.(tab);
  }

  private openChart(chart: AlertTarget | null, event: MouseEvent): boolean {
    if (!chart || !this.options.open) return false;
    vibrate();
    this.options.open(chart, event);
    return true;
  }

  private async runRuleAction(action: string, rule: StoredAlertRule, event: MouseEvent): Promise<void> {
    if (action === 'open' && this.openChart(findAlertChart({ alert: rule.id }), event)) return;
    if (action === 'open' || action === 'edit') return openRuleForm(rule, this.draw);
    if (action === 'switch') setAlertRuleEnabled(rule.id, !rule.enabled);
    else if (await askToConfirm(T('Удалить оповещение?'), describeAlertRule(rule), T('Удалить'), true))
      deleteAlertRule(rule.id);
    else return;
    this.options.changed?.();
  }

  private async runAction(action: string): Promise<void> {
    switch (action) {
      case 'clear':
        if (await askToConfirm(T('Очистить историю оповещений?'), T('Сами оповещения останутся.'), T('Очистить'), true))
          clearAlertHistory();
        return;
      case 'add':
        vibrate();
        return this.options.add?.(this.draw);
      case 'watch':
        return setContinuousMonitoring(!isContinuousMonitoringOn());
      case 'moves':
        if (findHeldAssetPriceAlert()?.enabled) return void updateHeldAssetPriceAlert(false);
        updateHeldAssetPriceAlert(true, null, null, T('Оповещение сохранено'));
        return void requestNotificationPermissionIfNeeded();
      case 'storm':
        return void addSharpPortfolioMoveAlert();
      case 'allow':
        await requestNotificationPermission();
    }
  }
}
