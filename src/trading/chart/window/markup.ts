/** The markup of the trading window. The values of its fields are set separately. */
import { renderChartToolButton } from '../../../charts/widgets/chart-controls';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { formatMoney } from '../../../foundation/text/money';
import { formatQuantity, MINUS } from '../../../foundation/text/numbers';
import { roundToSignificantDigits } from '../../account/record';
import { getPaperAccountName, getBuyOrSellVerb, getOrderTypeChoices, getAmountUnitLabels } from '../../account/texts';
import type { Side } from '../../account/types';
import type { PriceField, ChartTradingService } from '../chart-trading-service';
import { renderChoiceChips, renderSegmentedControl } from '../../../foundation/ui/choices';

const DEPOSIT_PERCENTS = [5, 10, 25, 50, 100];
const PIN_ICON = html`<svg class="ic" viewBox="0 0 24 24" aria-hidden="true"><path d="M8 4h8M9.5 4v6L7 14h10l-2.5-4V4M12 14v6"/></svg>`;

function getCostText(tradingService: ChartTradingService): string {
  const price = tradingService.draftPrice();
  const qty = tradingService.qtyAt(price);
  if (!price || qty <= 0) return '';
  const [tp, sl] = [tradingService.parseDraftField('tp'), tradingService.parseDraftField('sl')];
  const parts = [
    tradingService.state.unit !== 'qty' && formatQuantity(roundToSignificantDigits(qty, 6)),
    T('позиция ≈ {v}', { v: formatMoney(qty * price) }),
    tp && `TP +${formatMoney(Math.abs(tp - price) * qty)}`,
    sl && `SL ${MINUS}${formatMoney(Math.abs(sl - price) * qty)}`,
  ];
  return parts.filter(Boolean).join(' · ');
}

function renderHeader({ account, title }: ChartTradingService, isPinned: boolean): Markup {
  const buttons = [
    renderChartToolButton('twpin', isPinned ? T('Открепить окно') : T('Закрепить окно'), PIN_ICON, isPinned),
    renderChartToolButton('twaccount', T('Счёт, ордера и сделки'), icon('wallet')),
    renderChartToolButton('twmin', T('Свернуть'), icon('chevU')),
  ];
  return html`<div class="tw-head">${icon('grip', 'tw-grip')}<span class="tw-name"><b class="ell">${getPaperAccountName(account)}</b><small class="ell">${title}</small></span>${buttons}</div>`;
}

function renderTradeButton(tradingService: ChartTradingService, side: Side): Markup {
  const price = tradingService.draftPrice();
  return html`<button type="button" class="btn trade-${side}" data-twside="${side}">${getBuyOrSellVerb(side)}<small class="num">${price ? tradingService.fmt(price) : '—'}</small></button>`;
}

function renderInput(field: PriceField | 'qty', label: string, placeholder: string): Markup {
  return html`<input class="num" name="${field}" inputmode="decimal" autocomplete="off" aria-label="${label}" placeholder="${placeholder}">`;
}

function renderPriceField(tradingService: ChartTradingService, field: PriceField, label: string): Markup {
  const isInvalid = Number.isNaN(tradingService.parseDraftField(field));
  const pickLabel = T('Указать на графике');
  return html`<label class="in ${isInvalid && 'bad'}"><span class="unit">${label}</span>${renderInput(field, label, '—')}<button type="button" class="tw-aim" data-twaim="${field}" title="${pickLabel}" aria-label="${pickLabel}">${icon('target')}</button></label>`;
}

function renderAmountField(tradingService: ChartTradingService): Markup {
  const { button, field } = getAmountUnitLabels(tradingService.state.unit);
  const isInvalid = Number.isNaN(tradingService.parseDraftField('qty'));
  const title = T('Количество, сумма в долларах (USDT) или доля депозита (%)');
  return html`<div class="in tw-amount ${isInvalid && 'bad'}">${renderInput('qty', field, '0')}<button type="button" data-twunit title="${title}">${button}</button></div>`;
}

export function renderTradeWindow(tradingService: ChartTradingService, isPinned: boolean): Markup {
  const { type, unit } = tradingService.state;
  const percentChoices = DEPOSIT_PERCENTS.map((percent) => [percent, `${percent}%`] as const);
  const share = unit === 'pct' && tradingService.parseDraftField('qty');
  return html`${renderHeader(tradingService, isPinned)}
    <button type="button" class="tw-fund" data-twfund>${icon('wallet')}${T('Укажите депозит, чтобы торговать')}</button>
    <div class="tw-quick">${renderTradeButton(tradingService, 'sell')}${renderAmountField(tradingService)}${renderTradeButton(tradingService, 'buy')}</div>
    <p class="tw-whose">${tradingService.priceName}</p>
    <div class="tw-more">${renderSegmentedControl(getOrderTypeChoices(), type, 'twtype')}
      <div title="${T('Доля депозита')}">${renderChoiceChips(percentChoices, share, 'twshare')}</div>
      <div class="tw-price ${type === 'market' && 'off'}">${renderPriceField(tradingService, 'price', T('Цена'))}</div>
      <div class="tw-pair">${renderPriceField(tradingService, 'tp', 'TP')}${renderPriceField(tradingService, 'sl', 'SL')}</div>
      <p class="hint tw-cost">${getCostText(tradingService)}</p></div>`;
}
