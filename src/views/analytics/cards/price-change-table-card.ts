/** A table of the price changes of each asset and each quoted instrument, over spans from one minute to four years. */
import { app } from '../../../app/app';
import { isFiatAssetInDisplayCurrency } from '../../../app/kit/format-money';
import { state } from '../../../app/state';
import { vc } from '../../../app/vc';
import { getChartTimeframeLabel } from '../../../charts/widgets/timeframes';
import { engine } from '../../../diary/engine';
import { forms } from '../../../forms/forms';
import { T } from '../../../foundation/i18n';
import { on } from '../../../foundation/bus';
import { html, type Markup, setInnerHtml } from '../../../foundation/text/markup';
import { isOlderThan } from '../../../foundation/time/age';
import { SECOND } from '../../../foundation/time/durations';
import { isTradingViewInstrument } from '../../../market/archive/instruments';
import type { PriceChangePeriod } from '../../../market/archive/price-changes';
import { candles } from '../../../market/candles';
import type { Instrument } from '../../../market/types';
import type { AnalyticsCard, AnalyticsData, HelpParagraphs } from '../parts/card';
import { saveAnalyticsSetting, getListSetting } from '../parts/card-settings';
import { openCardFilter } from '../parts/filter-sheet';
import { getSignColorClass } from '../parts/figure-markup';
import './price-change-table-card.css';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';
import { setText, requireElement } from '../../../foundation/ui/elements';
import { formatPrice, formatNumber } from '../../../foundation/text/numbers';

const HELP: HelpParagraphs = [
  [
    'Что это.',
    'Для каждого актива и каждой котировки — как цена менялась на разных отрезках: от 1 минуты до 4 лет. Так видно, где движение только началось, а где оно идёт давно. Кнопка-воронка выбирает активы и таймфреймы.',
  ],
  [
    'Изменение, %.',
    'Текущая цена к цене закрытия свечи, закончившейся 1 минуту (5 минут … неделю) назад. Нажмите на строку, чтобы открыть график.',
  ],
  [
    'Откуда данные.',
    'Приложение хранит свечи на устройстве: минутные за 7 дней, часовые за год, дневные за 5 лет. 5м и 15м собираются из минутных, 4ч — из часовых, неделя — из дневных. При запуске докачивается всё, что пропущено, пока приложение было закрыто, а пока оно открыто — каждую минуту. Криптовалюты — с биржи актива, индексы и акции — TradingView (запасной источник — Yahoo Finance).',
  ],
];
const REFRESH_INTERVAL = 10 * SECOND;

/** For each time span, the smallest price change that is highlighted, as a fraction. */
const STRONG_CHANGE: Readonly<Record<PriceChangePeriod, number>> = {
  '1m': 0.001,
  '5m': 0.0025,
  '15m': 0.004,
  '1h': 0.007,
  '4h': 0.015,
  '1D': 0.03,
  '1W': 0.06,
  M1: 0.1,
  M3: 0.2,
  Y1: 0.4,
  Y4: 1,
};
const SPAN_PHRASES: Readonly<Record<PriceChangePeriod, string>> = {
  '1m': '1 минута',
  '5m': '5 минут',
  '15m': '15 минут',
  '1h': '1 час',
  '4h': '4 часа',
  '1D': 'день',
  '1W': 'неделя',
  M1: 'месяц',
  M3: 'квартал',
  Y1: 'год',
  Y4: 'четыре года',
};
const ALL_SPANS = candles.MTF.map(([code]) => code);

function withDefaultSpans(spans: readonly PriceChangePeriod[]): readonly PriceChangePeriod[] {
  return spans.length > 0 ? spans : candles.MTF_DEFAULT;
}

function getSelectedSpans(): readonly PriceChangePeriod[] {
  return withDefaultSpans(ALL_SPANS.filter((code) => getListSetting('mtfTfs')?.includes(code)));
}

function getInstrumentName({ assetId, name, sym }: Instrument): string {
  return (assetId && engine.asset(assetId)?.ticker) || name || sym;
}

function renderChangeCell(change: number | null | undefined, span: PriceChangePeriod): Markup {
  if (change == null) return html`<td class="flat">—</td>`;
  const text = formatNumber(change * 100, Math.abs(change) >= 0.1 ? 1 : 2, { sign: true });
  return html`<td class="${getSignColorClass(text)} ${Math.abs(change) >= STRONG_CHANGE[span] && 'strong'}">${text}</td>`;
}

function renderInstrumentRow(instrument: Instrument, spans: readonly PriceChangePeriod[]): Markup {
  const { p, ch: changes } = candles.analyze(instrument);
  const price = isTradingViewInstrument(instrument) ? formatNumber(p, Math.abs(p ?? 0) >= 10 ? 2 : 4) : formatPrice(p);
  const cells = spans.map((span) => renderChangeCell(changes[span], span));
  return html`<tr data-inst="${instrument.key}"><td><button type="button"><b class="ell">${getInstrumentName(instrument)}</b><small>${price}</small></button></td>${cells}</tr>`;
}

function listSelectableInstruments(): Instrument[] {
  return candles.instruments().filter(({ assetId = '' }) => !isFiatAssetInDisplayCurrency(engine.asset(assetId)));
}

function getHeldValue({ assetId = '' }: Instrument): number {
  return state.live?.a[assetId]?.v ?? 0;
}

function renderTableRows(spans: readonly PriceChangePeriod[]): Markup {
  const hidden = getListSetting('mtfHidden') ?? [];
  const shown = listSelectableInstruments().filter(({ key }) => !hidden.includes(key));
  const held = shown.filter(({ assetId }) => assetId).toSorted((a, b) => getHeldValue(b) - getHeldValue(a));
  const quotes = shown.filter(({ assetId }) => !assetId);
  const renderHeadingRow = (phrase: string): Markup =>
    html`<tr class="across"><td colspan="${spans.length + 1}"><span>${T(phrase)}</span></td></tr>`;
  const renderInstruments = (list: readonly Instrument[]): Markup[] =>
    list.map((instrument) => renderInstrumentRow(instrument, spans));
  return html`${held.length > 0 ? renderInstruments(held) : renderHeadingRow('Нет активов с ценой на бирже')}${quotes.length > 0 && renderHeadingRow('Котировки')}${renderInstruments(quotes)}`;
}

function updateProgressText(progressLine: HTMLElement): void {
  const { progress } = candles;
  progressLine.hidden = !progress;
  if (!progress) return;
  setText(
    progressLine,
    T('загрузка истории {p}%', { p: Math.round((progress.done / Math.max(1, progress.total)) * 100) }),
  );
}

function openInstrument({ target }: Event): void {
  const key = (target as Element).closest('tr')?.dataset['inst'];
  const { assetId, quote = -1 } = candles.instruments().find((instrument) => instrument.key === key) ?? {};
  const item = app.quoteList()[quote];
  if (assetId) forms.assetDetail(assetId);
  else if (item) vc.quoteSheet(item);
}

function openTableFilter(_: AnalyticsData, rebuild: () => void): void {
  const instruments = listSelectableInstruments();
  const keys = instruments.map(({ key }) => key);
  const hidden = getListSetting('mtfHidden') ?? [];
  const spanOptions = ALL_SPANS.map((key) => ({
    key,
    label: `${getChartTimeframeLabel(key)} · ${T(SPAN_PHRASES[key])}`,
  }));
  const instrumentOptions = instruments.map((instrument) => ({
    key: instrument.key,
    label: instrument.assetId ? getInstrumentName(instrument) : `${getInstrumentName(instrument)} · ${T('котировка')}`,
  }));
  openCardFilter({
    title: 'Фильтр таблицы',
    sections: [
      { title: 'Таймфреймы', ticks: spanOptions, grid: true },
      { title: 'Активы и котировки', ticks: instrumentOptions },
    ],
    selected: [...getSelectedSpans(), ...keys.filter((key) => !hidden.includes(key))],
    onApply(selectedKeys) {
      const hiddenKeys = keys.filter((key) => !selectedKeys.has(key));
      saveAnalyticsSetting('mtfTfs', [...withDefaultSpans(ALL_SPANS.filter((code) => selectedKeys.has(code)))]);
      saveAnalyticsSetting('mtfHidden', hiddenKeys);
      rebuild();
    },
  });
}

export const priceChangeTableCard: AnalyticsCard = {
  id: 'mtf',
  title: () => 'Активы по таймфреймам',
  isWide: true,
  help: HELP,
  openFilter: openTableFilter,
  /**
   * Reads the candles of one instrument in each step, so that the page isn't blocked. The first read of an instrument
   * loads its candles from the device's storage.
   */
  *prepare() {
    for (const instrument of candles.instruments()) yield candles.analyze(instrument);
  },
  build({ body, signal }) {
    const spans = getSelectedSpans();
    const headerCells = spans.map((span) => html`<th>${getChartTimeframeLabel(span)}</th>`);
    setInnerHtml(
      body,
      html`<p class="hint an-sync" hidden></p><div class="an-table" tabindex="0"><table class="tbl num">
        <thead><tr><th>${T('Актив')}</th>${headerCells}</tr></thead><tbody></tbody></table></div>`,
    );
    const [progressLine, table] = [requireElement(body, '.an-sync'), requireElement(body, 'tbody')];
    let refreshedAt = 0;
    const refreshTable = (): void => {
      refreshedAt = Date.now();
      reconcileHtml(table, renderTableRows(spans));
      updateProgressText(progressLine);
    };
    refreshTable();
    const frame = requireElement(body, '.an-table');
    frame.addEventListener('scroll', () => frame.classList.toggle('moved', frame.scrollLeft > 0), { passive: true });
    table.addEventListener('click', openInstrument);
    signal.addEventListener('abort', on('candles', refreshTable));
    const unsubscribe = on('candles:progress', () => updateProgressText(progressLine));
    signal.addEventListener('abort', unsubscribe);
    return {
      live() {
        if (isOlderThan(refreshedAt, REFRESH_INTERVAL)) refreshTable();
      },
    };
  },
};
