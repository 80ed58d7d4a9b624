/** The strip below the newspaper's title: the date, and a ticker with prices. */
import { getAssetRowsInDollars } from '../../app/kit/today-change';
import type { LiveView } from '../../diary/types';
import { i18n, T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { formatDate } from '../../foundation/time/date-text';
import { countDaysBetween, parseIsoDay, getToday } from '../../foundation/time/days';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { renderTickerTape } from './quotes';

function longDate(day: string): string {
  if (!i18n.intlLang()) return formatDate(day);
  return parseIsoDay(day).toLocaleDateString(i18n.LOCALE[i18n.lang] ?? 'ru-RU', { dateStyle: 'full' });
}

/**
 * Returns the line with the issue's number, the date and the newspaper's price. The issue's number is the day of the
 * year.
 */
export function renderDateline(day: string): Markup {
  const issue = countDaysBetween(`${day.slice(0, 4)}-01-01`, day) + 1;
  return html`<p><span>${T('№ {n}', { n: issue })}</span><span class="ws-date ell">${longDate(day)}</span><span>${T('Цена: одна копейка')}</span></p>`;
}

function rows(live: LiveView | null): Markup {
  const quotes = renderTickerTape(live ? getAssetRowsInDollars(live) : []);
  return html`${renderDateline(getToday())}<p><b>${T('По телеграфу:')}</b><span class="ws-quotes">${quotes}</span></p>`;
}

export function renderStrip(live: LiveView | null): Markup {
  return html`<div class="ws-strip">${rows(live)}</div>`;
}

export function updateStrip(live: LiveView | null): void {
  const strip = document.querySelector('.ws-strip');
  if (strip) reconcileHtml(strip, rows(live));
}
