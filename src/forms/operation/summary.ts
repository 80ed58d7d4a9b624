/** The summary below the operation form, which shows the effects of the operation while it is being entered. */
import { engine } from '../../diary/engine';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { getFormattedNumberSign, pct, fmtQty, MINUS, fmtPrice, num } from '../../foundation/text/numbers';
import { isBuiltin } from '../draft/built-in';
import { autoCat } from '../draft/categories';
import { isConsumedByFee } from '../draft/validation';
import {
  isPositiveAmount,
  type Amount,
  findAsset,
  type OperationDraft,
  type OperationContext,
  held,
  heldIn,
  isInImportedReport,
  isToday,
  hasOnlyMinorEdits,
} from '../draft/draft';
import { hasOldQuote } from '../draft/market-price';
import { getFiatDepositPrice, createOperationRecord } from '../draft/make-operation';
import { fiatOf, fxOf, isSameCurrencyDeposit, calculateDepositRate } from '../draft/fiat-deposit';
import { fundPx, getFundCategoryAtTime, isPaidFromPortfolio, payCatOf } from '../draft/payment';
import { calculateConversion, withFinalAmounts } from '../draft/final-amounts';
import { getCategoryValueBefore, shortage, shortText } from '../draft/shortage';
import { isPriceOfDay } from '../draft/past-price';
import { tickerOf } from '../draft/tickers';
import { fmtDate } from '../../foundation/time/date-text';
import { signClass } from '../../foundation/helpers';
import { formatMoney, formatUsd } from '../../foundation/text/money';

export interface SummaryLine {
  label: string;
  value: MarkupPart;
  cls?: string;
  /** Whether this line is the result, which is highlighted. */
  total?: true;
}

export interface OperationSummary {
  lines: SummaryLine[];
  /** Read by screen readers when they appear. */
  warnings: string[];
}

/** Creates the lines for a type of operation. `enteredDraft` is the draft before missing amounts were calculated. */
type Lines = (
  context: OperationContext,
  draft: OperationDraft,
  enteredDraft: OperationDraft,
) => (SummaryLine | false | null | undefined)[];

const dollars = (value: Amount): string => formatMoney(value);

function change(value: number, write: (value: number) => string): Pick<SummaryLine, 'value' | 'cls'> {
  const text = write(value);
  const sign = getFormattedNumberSign(text) && value;
  return { value: `${sign > 0 ? '+' : ''}${text}`, cls: signClass(sign) };
}

/** How far the price differs from the market's. Very small differences aren't shown. */
function deviation(share: number): MarkupPart {
  // Non-breaking spaces keep the text on one line on a phone.
  const deviationText = `(${T('ваша цена: {p}', { p: pct(share) })})`.replaceAll(' ', '\u00a0');
  return Math.abs(share) >= 0.0005 && html` <span class="${signClass(share)}">${deviationText}</span>`;
}

function afterwards(context: OperationContext, draft: OperationDraft, total: number | null): (SummaryLine | false)[] {
  const price = fundPx(context, draft);
  if (!isPaidFromPortfolio(draft) || !price || total === null) return [];
  const { catsOn } = context;
  const fund = getFundCategoryAtTime(context, draft);
  const cat = payCatOf(context, draft) ?? '';
  const t = tickerOf(draft.fund);
  const before = isBuiltin(draft.fund) ? 0 : held(context, draft.fund, cat);
  const after = before + (draft.type === 'buy' ? -total : total) / price;
  const label = catsOn ? T('{t} в «{c}» после операции', { t, c: T(cat) }) : T('{t} после операции', { t });
  // If a sale costs more than it brings, the debt stays in the category that receives the money. Only a purchase can
  // use the cash fund.
  const borrowedLine = draft.type === 'buy' && after < -0.005 && catsOn && cat !== fund && !shortage(context, draft);
  return [
    { label, value: num(after), cls: after < -0.005 ? 'neg' : '' },
    borrowedLine && {
      label: T('Не хватит {v} {t} — они будут взяты из «{f}»', { v: num(-after), t, f: T(fund) }),
      value: '',
    },
  ];
}

const trade: Lines = (context, draft) => {
  const { type, asset, price, fee } = draft;
  const buying = type === 'buy';
  const qty = draft.qty || 0;
  const { a, q } = engine.feeSplit(draft);
  // Without a price the sum of the trade is unknown.
  const isPriceKnown = !qty || Boolean(price);
  const sum = isPriceKnown ? qty * (price || 0) : null;
  const total = isPriceKnown ? engine.tradeMoney(draft) : null;
  const t = tickerOf(asset);
  const market = context.price(asset ?? '');
  const isCurrent = isToday(context, draft.d) ? !hasOldQuote(asset) : isPriceOfDay(asset, draft.d);
  const marketLabel = isCurrent ? T('Рыночная цена') : T('Последняя известная цена');
  const units = (value: number): string => `${fmtQty(value)} ${t}`;
  return [
    { label: T('Сумма сделки'), value: dollars(sum) },
    Boolean(fee) && {
      label: T('Комиссия'),
      value: a ? [units(a), isPositiveAmount(price) && ` · ${dollars(a * price)}`] : dollars(q),
    },
    { label: T(buying ? 'Итого к оплате' : 'Итого к зачислению'), value: dollars(total), total: true },
    a > 0 && qty > 0 && { label: T(buying ? 'Поступит' : 'Спишется'), value: units(engine.tradeUnits(draft)) },
    ...afterwards(context, draft, total),
    market !== null &&
      isPositiveAmount(price) && { label: marketLabel, value: [formatUsd(market), deviation(price / market - 1)] },
    !buying &&
      context.catsOn && {
        label: T('Есть в «{c}»', { c: T(draft.cat ?? '') }),
        value: units(held(context, asset, draft.cat)),
      },
  ];
};

const valuation: Lines = (context, draft) => {
  const { cat, value, income } = draft;
  if (value == null) return [];
  return [
    { label: T('Изменение'), ...change(value - getCategoryValueBefore(context, cat), dollars), total: true },
    {
      label: income
        ? T('Войдёт в доходность дня')
        : T('Будет взято из «{f}»', { f: T(getFundCategoryAtTime(context, draft)) }),
      value: income && '✓',
    },
  ];
};

/** Returns the average purchase price before and after a correction; undefined when one of them is unknown. */
function averages(context: OperationContext, draft: OperationDraft): [before: number, after: number] | undefined {
  const asset = findAsset(context, draft.asset);
  if (!asset || engine.isStable(asset)) return undefined;
  const before = engine.avgPrice(asset.id);
  const after = engine.avgPriceWith(createOperationRecord(context, draft));
  return before === null || after === null ? undefined : [before, after];
}

const adjust: Lines = (context, draft) => {
  const { value, asset, cat } = draft;
  if (value == null) return [];
  const units = value - heldIn(context.before, asset, cat);
  const prices = context.edited || Math.abs(units) <= UNIT_EPSILON ? undefined : averages(context, draft);
  const rises = prices && prices[1] > prices[0];
  const moved = prices && Math.abs(prices[1] / prices[0] - 1) >= 1e-6;
  return [
    { label: T('Изменение'), ...change(units, (size) => `${fmtQty(size)} ${tickerOf(asset)}`), total: true },
    prices && {
      label: T('Средняя цена покупки'),
      value: [
        formatUsd(prices[0]),
        moved && html` → <span class="${rises ? 'neg' : 'pos'}">${formatUsd(prices[1])}</span>`,
      ],
    },
  ];
};

const transfer: Lines = (context, draft) => {
  const { asset, toAsset, qty, toQty, cat } = draft;
  const given = context.offer(asset ?? '');
  const received = context.offer(toAsset ?? '');
  const [a, b, c] = [tickerOf(asset), tickerOf(toAsset), T(cat ?? autoCat(context, draft))];
  const marketAmount = calculateConversion(context, draft);
  const deviationFromMarket = marketAmount && isPositiveAmount(toQty) ? toQty / marketAmount - 1 : 0;
  return [
    given !== null && received !== null && { label: T('Курс'), value: `1 ${a} = ${fmtPrice(given / received)} ${b}` },
    { label: T('Есть в «{c}»', { c }), value: `${fmtQty(held(context, asset, cat))} ${a}` },
    ...(isPositiveAmount(qty)
      ? [
          given !== null && { label: T('Сумма'), value: dollars(qty * given) },
          isPositiveAmount(toQty) && { label: T('Спишется из «{c}»', { c }), value: `${MINUS}${fmtQty(qty)} ${a}` },
          isPositiveAmount(toQty) && {
            label: T('Зачислится в «{c}»', { c }),
            value: `+${fmtQty(toQty)} ${b}`,
            cls: 'pos',
            total: true as const,
          },
          Math.abs(deviationFromMarket) >= 0.0005 && {
            label: T('К рыночному курсу'),
            value: pct(deviationFromMarket),
            cls: signClass(deviationFromMarket),
          },
        ]
      : []),
  ];
};

/** Exchange rates below ten have four decimals, because a hundredth of a pound or euro is a large difference. */
const rateIn = (rate: number, cur: string): string => formatMoney(rate, cur, { dec: rate < 10 ? 4 : 2 });

/** Compares the exchange rate of the dollar at which the user has paid with the current one. */
function dollarRate(dollars: number | null, paid: number, cur: string): ReturnType<Lines> {
  const exchangeRate = fxOf(cur);
  const formatInCurrency = (value: Amount): string => formatMoney(value, cur, { dec: 2 });
  const deviationFromMarket = dollars && exchangeRate ? dollars * exchangeRate - paid : null;
  return [
    Boolean(dollars) && { label: T('Ваш курс доллара с комиссией'), value: rateIn(paid / (dollars || 1), cur) },
    exchangeRate !== null && { label: T('Курс доллара сейчас'), value: rateIn(exchangeRate, cur) },
    deviationFromMarket !== null && {
      label: T('Переоценка по текущему курсу'),
      value: `${deviationFromMarket > 0 ? '+' : ''}${formatInCurrency(deviationFromMarket)} (${pct(deviationFromMarket / paid)})`,
      cls: signClass(deviationFromMarket),
    },
  ];
}

const nationalDeposit: Lines = (context, draft, enteredDraft) => {
  const { cur = '', asset, qty, rub, rubFee } = draft;
  const price = getFiatDepositPrice(context, draft) ?? context.price(asset ?? '');
  if (!isPositiveAmount(qty) || !isPositiveAmount(rub)) return [];
  const rate = calculateDepositRate(enteredDraft);
  const usd = price === null ? null : qty * price;
  const formatInCurrency = (value: Amount): string => formatMoney(value, cur, { dec: 2 });
  return [
    { label: T('Получите'), value: `${fmtQty(qty)} ${tickerOf(asset)}`, total: true },
    rate !== null && { label: T('Курс по сумме и полученному'), value: rateIn(rate, cur) },
    { label: T('В учёт, $'), value: dollars(usd) },
    isPositiveAmount(rubFee) && {
      label: T('Комиссия'),
      value: `${formatInCurrency(rubFee)} · ${pct(rubFee / rub, 2, false)}`,
    },
    ...(isSameCurrencyDeposit(draft, findAsset(context, asset)) ? [] : dollarRate(usd, rub, cur)),
  ];
};

/** Returns the dollar value of units that come in or go out. */
function worth(context: OperationContext, draft: OperationDraft): number | null {
  const { type, asset = '', price } = createOperationRecord(context, draft);
  // A deposited or withdrawn stablecoin without a price counts as one dollar. Everything else has the market's price.
  const isMoney = (type === 'deposit' || type === 'withdraw') && engine.isStable(findAsset(context, asset));
  const unitPrice = engine.unitWorth(price, isMoney, () => context.price(asset) ?? 0);
  return draft.qty && unitPrice ? draft.qty * unitPrice : null;
}

const moved: Lines = (context, draft) => [
  isPositiveAmount(draft.qty) && { label: T('Сумма'), value: dollars(worth(context, draft)), total: true },
];

const loss: Lines = (context, draft) =>
  isPositiveAmount(draft.qty)
    ? [
        { label: T('Убыток'), value: dollars(-(worth(context, draft) ?? NaN)), cls: 'neg', total: true },
        { label: T('Войдёт в доходность дня'), value: '✓' },
      ]
    : [];

const realloc: Lines = (context, { fromCat, toCat, value }) => {
  if (!isPositiveAmount(value) || !fromCat || !toCat) return [];
  return [
    { label: T(fromCat), value: dollars(getCategoryValueBefore(context, fromCat) - value) },
    { label: T(toCat), value: dollars(getCategoryValueBefore(context, toCat) + value) },
  ];
};

const LINES: Record<OperationDraft['type'], Lines> = {
  buy: trade,
  sell: trade,
  transfer,
  deposit: (context, draft, enteredDraft) => (fiatOf(draft) ? nationalDeposit : moved)(context, draft, enteredDraft),
  withdraw: moved,
  income: moved,
  loss,
  realloc,
  valuation,
  adjust,
  compose: () => [],
  note: () => [],
};

function warnings(context: OperationContext, draft: OperationDraft): string[] {
  const { type, qty, rub, rubFee } = draft;
  const messages: string[] = [];
  if (isPositiveAmount(qty) && isConsumedByFee(draft)) messages.push(T('Комиссия больше количества'));
  if (fiatOf(draft) && isPositiveAmount(rub) && isPositiveAmount(rubFee) && rubFee >= rub)
    messages.push(T('Комиссия не может быть больше суммы'));
  const short = hasOnlyMinorEdits(context, draft) ? null : shortage(context, draft);
  if (short) messages.push(shortText(short, getFundCategoryAtTime(context, draft)));
  if (isInImportedReport(context, draft) && type !== 'note') {
    const d = fmtDate(context.doc.baseline?.d ?? '', 'num');
    messages.push(
      T(
        'Дата не позже {d} — этот день уже есть в истории Excel. Операция сохранится в журнале, но количество не изменит.',
        { d },
      ),
    );
  }
  return messages;
}

/** Creates the summary. `enteredDraft` has its default choices filled in already. */
export function summarizeOperation(context: OperationContext, enteredDraft: OperationDraft): OperationSummary {
  const draft = withFinalAmounts(context, enteredDraft);
  const lines = LINES[draft.type](context, draft, enteredDraft).filter((line) => line !== false && line != null);
  return { lines: lines as SummaryLine[], warnings: warnings(context, draft) };
}

export function summaryHtml({ lines, warnings }: OperationSummary): Markup {
  const rows = lines.map(
    ({ label, value, cls, total }) =>
      html`<div class="${total && 'total'} ${!value && 'say'}"><dt>${label}</dt><dd class="num ${cls}">${value}</dd></div>`,
  );
  return html`<dl class="slip">${rows}</dl>
    ${warnings.map((text) => html`<p class="warnbox" role="status">${icon('info')}<span>${text}</span></p>`)}`;
}
