/** The sheet with the official exchange rate of the dollar in rubles, and a chart of the last two years. */
import type { Day } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { cbr, type DailyRate } from '../../market/rates/cbr';
import { renderPercentPill } from '../kit/pills';
import { getOfficialDollarRateInRubles } from '../rates/official-dollar-rate';
import { refreshOfficialDollarRate } from './refresh-official-dollar-rate';
import { setText, $ } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { getErrorMessage, getSignClass, round } from '../../foundation/helpers';
import { getStartOfDay, addDays, getToday } from '../../foundation/time/days';
import { formatDate } from '../../foundation/time/date-text';
import { MINUS, formatNumber } from '../../foundation/text/numbers';

const HISTORY_DAYS = 731;
const SHOWN_DAYS = 92;

/**
 * Caches the official rates of the last two years, so that they are fetched again only for a new rate. The key is the
 * day on which they were fetched.
 */
const histories = new Map<Day, readonly DailyRate[]>();

function formatRubles(value: number, decimals = 4): string {
  return `${formatNumber(value, decimals)} ₽`;
}

function describeBankError(reason: string): string {
  return T('ЦБ РФ недоступен: {e}', { e: reason });
}

function renderRateChange(v: number, prev: number, prevDate: string | null): Markup {
  const by = round(v - prev, 4);
  const sign = by > 0 ? '+' : by < 0 ? MINUS : '';
  return html`<p class="sub">${T('Предыдущий')} (${formatDate(prevDate, 'short')}) <b class="num">${formatRubles(prev)}</b> · ${T('изменение')} <b class="num ${getSignClass(by)}">${sign}${formatRubles(Math.abs(by))}</b></p>`;
}

function renderRateHeader(): Markup {
  const quote = getOfficialDollarRateInRubles();
  if (!quote?.v)
    return html`<p class="quote-p"><b class="fig num">—</b></p><p class="sub">${quote?.err ? describeBankError(quote.err) : T('Загрузка…')}</p>`;
  const { v, prev, prevDate, date } = quote;
  return html`<p class="quote-p"><b class="fig num">${formatRubles(v)}</b>${renderPercentPill(prev ? v / prev - 1 : null)}</p>
    <p class="sub">${T('Официальный курс ЦБ РФ на {d}', { d: formatDate(date) })}</p>${prev && renderRateChange(v, prev, prevDate)}`;
}

async function fetchHistory(): Promise<readonly DailyRate[]> {
  const today = getToday();
  const known = histories.get(today);
  // In the afternoon, the bank sets the next day's rate, which the sheet shows above the chart.
  const shownDay = getOfficialDollarRateInRubles()?.date ?? '';
  if (known?.some(({ d }) => d >= shownDay)) return known;
  const rates = await cbr.dynamic(addDays(today, -HISTORY_DAYS), addDays(today, 1));
  histories.set(today, rates);
  return rates;
}

export function openOfficialDollarRateHistory(): void {
  let cleanups: (() => void)[] = [];
  const sheet = openSheet({
    title: T('Доллар США · ЦБ РФ'),
    cls: 'quote-sheet',
    body: html`<div class="quote-head"></div><div class="chart tall"></div><p class="chart-note">${T('Загрузка…')}</p>`,
    onClose: () => cleanups.forEach((end) => end()),
  });
  const place = $('.quote-head', sheet.body);
  const draw = (): void => {
    if (place) reconcileHtml(place, renderRateHeader());
  };
  cleanups = [on('live', draw)];
  draw();
  void refreshOfficialDollarRate();

  const box = $('.chart', sheet.body);
  const note = $('.chart-note', sheet.body);
  const chart = box && QZ.charts?.create(box, { kind: 'lines' });
  if (!chart) return;
  cleanups.push(() => chart.destroy());
  chart.set({ series: [] });
  let isLoaded = false;
  const loadHistory = (): void => {
    chart.setLoading(true);
    fetchHistory()
      .finally(() => sheet.closed || chart.setLoading(false))
      .then(
        (rates) => {
          if (sheet.closed) return;
          isLoaded = true;
          const points = rates.map(({ d, v }) => ({ t: getStartOfDay(d), v }));
          chart.set(
            {
              series: [{ name: 'USD/RUB', color: '#22C97A', area: true, points }],
              fmt: (v) => formatRubles(v, 2),
              lastBadge: true,
              tfMs: DAY,
            },
            { range: { from: Date.now() - SHOWN_DAYS * DAY } },
          );
          setText(note, T('Официальные курсы на каждую дату с сайта Банка России cbr.ru: {n}', { n: rates.length }));
        },
        (error: unknown) => {
          if (!sheet.closed) setText(note, describeBankError(getErrorMessage(error)));
        },
      );
  };
  cleanups.push(on('server:conn', (isConnected) => isConnected && !isLoaded && loadHistory()));
  loadHistory();
}
