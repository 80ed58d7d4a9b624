/**
 * The part of the trading panel that shows a paper account's balance, profit, leverage, margin mode and fee. A new
 * account shows a form for the first deposit instead.
 */
import type { NumberField } from '../../forms/fields/number-field';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { formatMoney } from '../../foundation/text/money';
import { formatNumber, formatPercent } from '../../foundation/text/numbers';
import type { MenuItem } from '../../foundation/ui/menus/menus';
import type { PaperAccount } from '../account/account';
import { wouldModeLiquidate } from '../account/margin';
import { FEE_OPTIONS, LEVERAGES } from '../account/record';
import { getPaperAccountName, formatSignedDollars, getProfitClass } from '../account/texts';
import type { TradingService } from '../demo/trading-service';
import { renderDropdownButton } from '../../foundation/ui/choices';
import { toast } from '../../foundation/ui/toasts';

const SUGGESTED_DEPOSITS = [1000, 10_000, 100_000];

interface SettingPicker {
  label: string;
  items: MenuItem[];
  value: string;
  choose(value: string): void;
}

function createFeeItem(rate: number): MenuItem {
  return [String(rate), `${formatNumber(rate, rate === Number(rate.toFixed(2)) ? 2 : 3)} %`];
}

export function getLeverageMarginAndFeePickers({
  account,
  priceOf,
}: Pick<TradingService, 'account' | 'priceOf'>): Record<string, SettingPicker> {
  const fee = account.d.fee ?? 0;
  return {
    lev: {
      label: T('Плечо'),
      items: LEVERAGES.map((lev) => [String(lev), `${lev}×`]),
      value: String(account.lev()),
      choose: (lev) => account.setMargin(Number(lev)),
    },
    mode: {
      label: T('Маржа'),
      items: [
        ['isolated', 'Изолированная'],
        ['cross', 'Кросс'],
      ],
      value: account.mode(),
      choose: (mode) => {
        if (wouldModeLiquidate(account.d, mode === 'cross' ? mode : 'isolated', priceOf))
          toast(T('Сначала закройте позицию и отмените ордера'), 'err');
        else account.setMargin(null, mode);
      },
    },
    fee: {
      label: T('Комиссия'),
      items: [...new Set([...FEE_OPTIONS, fee])].toSorted((a, b) => a - b).map(createFeeItem),
      value: String(fee),
      choose: (rate) => account.setFee(Number(rate)),
    },
  };
}

export function renderFirstDepositForm(account: PaperAccount, depositField: NumberField): Markup {
  const chips = SUGGESTED_DEPOSITS.map(
    (v) =>
      html`<button type="button" class="chip num" data-ppchip="${v}">${formatMoney(v, 'USD', { trim: true })}</button>`,
  );
  const box = depositField.renderInput({ label: T('Депозит, $'), unit: '$', placeholder: formatNumber(10_000, 0) });
  return html`<form class="pp-fund"><b class="pp-kind">${getPaperAccountName(account)}</b>
    <label class="sub" for="${depositField.id}">${T('Сколько демо-долларов у вас для торговли?')}</label>
    <div class="pp-fund-row">${box}<div class="pp-chips">${chips}</div><button class="btn primary">${T('Начать торговлю')}</button></div>
    <p class="hint">${T('Без депозита торговать нельзя. Сумму можно пополнить или уменьшить в любой момент.')}</p></form>`;
}

function renderFigure(label: string, value: MarkupPart, cls = ''): Markup {
  return html`<div><dt>${label}</dt><dd class="num ${cls}">${value}</dd></div>`;
}

function renderMoneyMoveButton(kind: string, label: string, iconName: string): Markup {
  return html`<button type="button" class="pp-move" data-ppmove="${kind}" title="${label}" aria-label="${label}">${icon(iconName)}</button>`;
}

export function renderAccountSummary(tradingService: TradingService): Markup {
  const { account, priceOf } = tradingService;
  const { start, equity, cash, used, free, unrealized, pnl, pnlPct } = account.summary(priceOf);
  const { fees } = account.totals();
  const moves = [
    renderMoneyMoveButton('in', T('Пополнить депозит'), 'plus'),
    renderMoneyMoveButton('out', T('Уменьшить депозит'), 'minus'),
  ];
  const all = [
    renderFigure(T('Депозит'), html`<span>${formatMoney(start)}</span>${moves}`),
    renderFigure(T('Эквити'), formatMoney(equity)),
    renderFigure(T('Баланс'), formatMoney(cash)),
    renderFigure(T('Маржа'), formatMoney(used)),
    renderFigure(T('Свободно'), formatMoney(free)),
    renderFigure(T('Открытый П/У'), formatSignedDollars(unrealized), getProfitClass(unrealized)),
    renderFigure(T('Комиссии'), formatMoney(fees), getProfitClass(-fees)),
    renderFigure(
      T('Итог'),
      html`<span>${formatSignedDollars(pnl)}</span> <small>${formatPercent(pnlPct)}</small>`,
      getProfitClass(pnl),
    ),
  ];
  const choices = Object.entries(getLeverageMarginAndFeePickers(tradingService)).map(
    ([name, { label, items, value }]) =>
      html`<label class="pp-pick">${label}${renderDropdownButton(name, value, items)}</label>`,
  );
  const reset = html`<button type="button" class="btn sm plain" data-ppreset title="${T('Начать заново с той же суммой')}">${T('Сбросить')}</button>`;
  return html`<div class="pp-account"><b class="pp-kind">${getPaperAccountName(account)}</b><dl class="pp-figures">${all}</dl>
    <div class="pp-picks">${choices}${reset}</div></div>`;
}
