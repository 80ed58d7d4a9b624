/**
 * The alerts board with all rules, the history and the settings. It can be shown in any element, such as a sheet or a
 * side panel.
 */
import type { AlertTarget } from '../../charts/widgets/notes/lines';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { NumberFields } from '../../forms/fields/number-field';
import { on } from '../../foundation/bus';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { remove, setRuleEnabled } from '../edits/save-rules';
import { addStorm, setMyMoves } from '../edits/presets';
import { clearLog, log, markRead } from '../firing/history';
import { requestPermissionIfNeeded, requestPermission } from '../firing/permission';
import { setWatch } from '../host-job/sync';
import { watchOn } from '../host-job/watch';
import { chartOf } from '../rules/chart-of';
import { activeRules, ruleOf } from '../rules/list';
import { myMoves } from '../rules/my-moves';
import { describe } from '../rules/texts';
import { historyList, rulesList } from './board-lists';
import { AlertSetupTab } from './board-setup';
import { drawForm } from './draw-form';
import { alertForm } from './rule-form';
import { haptic, el } from '../../foundation/ui/elements';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { seg } from '../../foundation/ui/choices';

export type BoardTab = 'active' | 'history' | 'setup';

export interface BoardOptions {
  tab?: BoardTab;
  /** Shows only the two lists, and marks the history as read shortly after it is shown. */
  compact?: boolean;
  /** Opens a chart. Without this option, rules and entries aren't links. */
  open?(chart: AlertTarget, event: MouseEvent): void;
  /** Adds a rule. With this option, the list of rules ends with a button for it. */
  add?(redraw: () => void): void;
  onTab?(tab: BoardTab): void;
  /** Called after the user has enabled, disabled or deleted a rule. */
  changed?(): void;
}

const REDRAW_IN = 120;
const READ_IN = 1500;

const counted = (name: string, count: number): string => (count > 0 ? `${name} · ${count}` : name);

function tabLabel(tab: BoardTab): string {
  if (tab === 'active') return counted(T('Активные'), activeRules().length);
  return tab === 'history' ? counted(T('История'), log().filter(({ read }) => !read).length) : T('Настройка');
}

function edit({ id, type }: StoredAlertRule, onDone: () => void): void {
  if (type === 'liq') QZ.liq?.ruleForm?.(id, onDone);
  else if (type === 'mkDiff' || type === 'mkEtf') QZ.mkAlerts?.form(type, onDone);
  else if (type === 'draw') drawForm(id, onDone);
  else alertForm(id, onDone);
}

export class AlertBoard {
  private readonly tabs: readonly BoardTab[];
  private shown: BoardTab;
  /** The board has an element of its own, because the owner of `root` may replace its content. */
  private readonly element = el(html`<div class="alert-board"></div>`);
  private readonly numbers = new NumberFields(this.element, () => this.draw());
  private readonly setup = new AlertSetupTab(this.numbers);
  private readonly stopListening = on('alerts:changed', () => (this.redrawing ??= setTimeout(this.draw, REDRAW_IN)));
  private readonly listening = new AbortController();
  private redrawing: ReturnType<typeof setTimeout> | undefined;
  private reading: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly root: HTMLElement,
    private readonly options: BoardOptions = {},
  ) {
    this.tabs = options.compact ? ['active', 'history'] : ['active', 'history', 'setup'];
    this.shown = this.tabs.find((tab) => tab === options.tab) ?? 'active';
    const { signal } = this.listening;
    this.element.addEventListener('click', (event) => void this.tapped(event), { signal });
    this.element.addEventListener('change', ({ target }) => this.setup.changed((target as Element).id) && this.draw(), {
      signal,
    });
    root.replaceChildren(this.element);
    this.draw();
  }

  tab = (): BoardTab => this.shown;

  draw = (): void => {
    this.stopTimers();
    if (!this.element.isConnected || this.listening.signal.aborted) return;
    const tabs = seg(
      this.tabs.map((tab) => [tab, tabLabel(tab)]),
      this.shown,
      'tab',
    );
    this.numbers.draw(html`<div class="alert-tabs">${tabs}</div><div data-shown="${this.shown}">${this.body()}</div>`);
    if (this.options.compact && this.shown === 'history') this.reading = setTimeout(markRead, READ_IN);
  };

  /** Stops all updates. The content stays in the page. */
  destroy = (): void => {
    this.stopListening();
    this.listening.abort();
    this.stopTimers();
  };

  private stopTimers(): void {
    clearTimeout(this.reading);
    clearTimeout(this.redrawing);
    this.redrawing = undefined;
  }

  private body(): Markup {
    if (this.shown === 'active') return rulesList(this.options.add !== undefined);
    return this.shown === 'history' ? historyList(this.options.open !== undefined) : this.setup.markup();
  }

  private async tapped(event: MouseEvent): Promise<void> {
    const button = (event.target as Element).closest('button');
    const { tab, alert } = button?.dataset ?? {};
    const row = button?.closest<HTMLElement>('.alert-row')?.dataset;
    const rule = row?.['rule'] ? ruleOf(row['rule']) : null;
    const entry = log().find(({ id }) => id === row?.['entry']);
    if (tab) return this.show(tab as BoardTab);
    if (!alert) return;
    if (rule) await this.onRule(alert, rule, event);
    else if (row) this.open(entry ? chartOf(entry) : null, event);
    else await this.act(alert);
    this.draw();
  }

  private show(tab: BoardTab): void {
    haptic();
    this.shown = tab;
    this.root.scrollTop = 0;
    this.draw();
    this.options.onTab?.(tab);
  }

  private open(chart: AlertTarget | null, event: MouseEvent): boolean {
    if (!chart || !this.options.open) return false;
    haptic();
    this.options.open(chart, event);
    return true;
  }

  private async onRule(action: string, rule: StoredAlertRule, event: MouseEvent): Promise<void> {
    if (action === 'open' && this.open(chartOf({ alert: rule.id }), event)) return;
    if (action === 'open' || action === 'edit') return edit(rule, this.draw);
    if (action === 'switch') setRuleEnabled(rule.id, !rule.enabled);
    else if (await askToConfirm(T('Удалить оповещение?'), describe(rule), T('Удалить'), true)) remove(rule.id);
    else return;
    this.options.changed?.();
  }

  private async act(action: string): Promise<void> {
    switch (action) {
      case 'clear':
        if (await askToConfirm(T('Очистить историю оповещений?'), T('Сами оповещения останутся.'), T('Очистить'), true))
          clearLog();
        return;
      case 'add':
        haptic();
        return this.options.add?.(this.draw);
      case 'watch':
        return setWatch(!watchOn());
      case 'moves':
        if (myMoves()?.enabled) return void setMyMoves(false);
        setMyMoves(true, null, null, T('Оповещение сохранено'));
        return void requestPermissionIfNeeded();
      case 'storm':
        return void addStorm();
      case 'allow':
        await requestPermission();
    }
  }
}
