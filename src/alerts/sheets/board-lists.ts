/** The two lists of the alerts board: the rules and the history. */
import type { AlertLogEntry } from '../../diary/document/alert-records';
import { explainBrowserAlertsNeedOpenApp } from '../../app/kit/background-alerts';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { renderEmptyState } from '../../foundation/ui/empty-state';
import { getAlertHistory } from '../firing/alert-history';
import { findAlertChart } from '../rules/alert-chart';
import { listIndividualAlertRules } from '../rules/rule-list';
import { renderAlertHistoryCard, renderRuleCard } from './alert-cards';
import { getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';

export function renderAlertActionButton(action: string, text: string, className: string, iconName?: string): Markup {
  return html`<button type="button" class="btn ${className}" data-alert="${action}">${iconName && icon(iconName)}${text}</button>`;
}

function renderEmptyList(title: string, text: string | false): Markup {
  return renderEmptyState('bell', { title, text });
}

function renderRuleCards(isEnabled: boolean): Markup[] {
  return listIndividualAlertRules().flatMap((rule) =>
    Boolean(rule.enabled) === isEnabled ? [renderRuleCard(rule)] : [],
  );
}

export function renderAlertRulesList(hasAddButton: boolean): Markup {
  const [on, off] = [renderRuleCards(true), renderRuleCards(false)];
  const offHead = off.length > 0 && html`<h3 class="grp-h">${T('Выключенные и сработавшие')} · ${off.length}</h3>`;
  const add = hasAddButton && renderAlertActionButton('add', T('Добавить оповещение'), 'sm alert-add', 'plus');
  const limit = explainBrowserAlertsNeedOpenApp();
  const emptyText =
    off.length === 0 &&
    T('Приложение само скажет, когда цена дойдёт до уровня, рынок резко сдвинется или портфель отойдёт от плана.');
  return html`${on.length === 0 && renderEmptyList(T('Активных оповещений нет'), emptyText)}<div class="rows">${on}${offHead}${off}</div>${limit && html`<p class="hint">${limit}</p>`}${add}`;
}

/** The entry's day in the chosen time zone, because its card shows the time of that zone. */
const getEntryDay = ({ t }: AlertLogEntry): string => getDayOfMoment(t);

export function renderAlertHistoryList(hasChartLinks: boolean): Markup {
  // The entries are sorted again, because the background job's alerts are imported later than newer ones of the app.
  const entries = getAlertHistory().toSorted((a, b) => b.t - a.t);
  if (entries.length === 0)
    return renderEmptyList(T('Пока ничего не срабатывало'), T('Здесь останутся последние сто оповещений.'));
  const rows = entries.map((entry, i) => {
    const day = getEntryDay(entry);
    const before = entries[i - 1];
    const name = day === getDayOfMoment(Date.now()) ? T('Сегодня') : formatDate(day, 'short');
    const head = (!before || getEntryDay(before) !== day) && html`<h3 class="grp-h">${name}</h3>`;
    return html`${head}${renderAlertHistoryCard(entry, hasChartLinks && findAlertChart(entry) !== null)}`;
  });
  const count = T('Последние {n}', { n: entries.length });
  return html`<div class="alert-top"><span>${count}</span>${renderAlertActionButton('clear', T('Очистить'), 'sm ghost', 'trash')}</div><div class="rows">${rows}</div>`;
}
