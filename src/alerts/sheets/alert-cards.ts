/** The rows of the alert lists: one for a rule, one for an entry of the history. */
import type { AlertLogEntry, AlertType, StoredAlertRule } from '../../diary/document/alert-records';
import { areCategoriesEnabled } from '../../app/pages/tabs';
import { pf } from '../../app/pf';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { isRuleForOtherPortfolio } from '../rules/rule-subject';
import { describeAlertRule, getAlertTypeName } from '../rules/rule-texts';
import './sheets.css';
import { renderToggleSwitch } from '../../foundation/ui/choices';
import { formatTime } from '../../foundation/time/clock';
import { formatRelativeTime } from '../../foundation/time/date-text';

const ICONS = new Map<unknown, string>([
  ['summary', 'calendar'],
  ['plan', 'target'],
  ['jump', 'zap'],
  ['liq', 'zap'],
  ['mkDiff', 'pickaxe'],
  ['mkEtf', 'bank'],
]);

function renderTypeIcon(type: string | null | undefined): Markup {
  return html`<span class="alert-sign" data-kind="${type ?? ''}">${icon(ICONS.get(type) ?? 'bell')}</span>`;
}

/** Repeating rules of these types report each event. All others fire at most once a day. */
const TYPES_REPORTING_EACH_EVENT = new Set<AlertType>(['jump', 'draw', 'liq', 'mkDiff', 'mkEtf']);

function describeRepeat({ type, repeat }: StoredAlertRule): string {
  if (repeat === 'once' && type !== 'summary') return T('один раз');
  return TYPES_REPORTING_EACH_EVENT.has(type) ? T('каждый раз') : T('раз в день');
}

function describeRuleDetails(rule: StoredAlertRule): string {
  const other = isRuleForOtherPortfolio(rule) && pf.list().find(({ id }) => id === rule.pf);
  const portfolio = isRuleForOtherPortfolio(rule) && (other ? `«${other.name}»` : T('портфель удалён'));
  const idle = rule.type === 'plan' && !areCategoriesEnabled() && T('без категорий');
  const fired = rule.lastFired && T('сработало {t}', { t: formatRelativeTime(rule.lastFired) });
  return [getAlertTypeName(rule.type), portfolio, idle, describeRepeat(rule).replaceAll(' ', '\u00a0'), fired]
    .filter(Boolean)
    .join(' · ');
}

function renderIconButton(action: string, name: string, label: string): Markup {
  return html`<button type="button" class="icon-btn sm" data-alert="${action}" aria-label="${label}" title="${label}">${icon(name)}</button>`;
}

export function renderRuleCard(rule: StoredAlertRule): Markup {
  const text = describeAlertRule(rule);
  const editButton = renderIconButton('edit', 'edit', T('Изменить'));
  const deleteButton = renderIconButton('delete', 'trash', T('Удалить'));
  return html`<div class="row alert-row ${!rule.enabled && 'off'}" data-rule="${rule.id}">${renderTypeIcon(rule.type)}
    <button type="button" class="alert-words" data-alert="open"><b>${text}</b><span class="row-s">${describeRuleDetails(rule)}</span></button>
    <span class="alert-tools">${editButton}${renderToggleSwitch(rule.enabled, 'alert=switch', text)}${deleteButton}</span></div>`;
}

export function renderAlertHistoryCard(
  { id, type, title, body, t, read }: AlertLogEntry,
  hasChartLink: boolean,
): Markup {
  const texts = html`<b>${title}</b>${body && html`<span class="row-s">${body}</span>`}`;
  const middle = hasChartLink
    ? html`<button type="button" class="alert-words" data-alert="open">${texts}</button>`
    : html`<span class="alert-words">${texts}</span>`;
  return html`<div class="row alert-row ${!read && 'unread'} ${!hasChartLink && 'still'}" data-entry="${id}">${renderTypeIcon(type)}${middle}
    <span class="alert-time num">${formatTime(t, false)}${hasChartLink && icon('chevR')}</span></div>`;
}
