/** The summary below the operation form, which shows the effects of the operation while it is being entered. */
import { compareByTime } from '../../diary/document/moments';
import { engine } from '../../diary/engine';
import { UNIT_EPSILON } from '../../diary/ledger/allocation';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import {
  getFormattedNumberSign,
  formatPercent,
  formatQuantity,
  MINUS,
  formatPrice,
  formatNumber,
} from '../../foundation/text/numbers';
import { isBuiltinStablecoinOption } from '../draft/built-in-stablecoins';
import { findDefaultCategory } from '../draft/operation-category';
import { isPurchaseConsumedByFee } from '../draft/validation';
import {
  isPositiveAmount,
  type TypedAmount,
  findAsset,
  type OperationDraft,
  type OperationContext,
  getUnitsBeforeOperation,
  getUnitsInLedger,
  isCoveredByImportedReport,
  isToday,
  hasOnlyMinorEdits,
} from '../draft/operation-draft';
import { isQuoteMissingOrOld } from '../draft/market-price';
import { getFiatDepositCoinDollarPrice, createOperationRecord } from '../draft/create-operation';
import {
  getFiatDepositCurrency,
  getCurrencyUnitsPerDollar,
  isSameCurrencyDeposit,
  calculateMissingDepositExchangeRate,
} from '../draft/fiat-deposit';
import {
  EXTERNAL_FUNDS,
  getPaymentAssetDollarPrice,
  getCashFundCategoryAtTime,
  isPaidWithPortfolioAsset,
  getPaymentCategory,
  listActiveStablecoinIds,
  MAX_PRICE_ROUNDING,
} from '../draft/payment';
import { calculateConvertedUnits, finalizeDraftAmounts } from '../draft/final-amounts';
import { getCategoryValueBeforeOperation, findShortageOfUnitsOrMoney, describeShortage } from '../draft/shortage';
import { isAssetPriceOnDayKnown } from '../draft/past-price';
import { getAssetTickerOrId } from '../draft/asset-ticker';
import { formatDate } from '../../foundation/time/date-text';
import { getSignClass } from '../../foundation/helpers';
import { sum } from '../../foundation/lists';
import { formatMoney, formatUsd } from '../../foundation/text/money';

export interface SummaryLine {
  label: string;
  /** A small text below the label. */
  note?: string | false;
  value: MarkupPart;
  cls?: string;
  /** Whether this line is the result, which is highlighted. */
  total?: true;
}

export interface OperationSummary {
  lines: SummaryLine[];
  /** Warnings about the entered operation. Screen readers read them aloud when they appear. */
  warnings: string[];
}

/**
 * Creates the summary's lines for one type of operation. `enteredDraft` is the draft before missing amounts were
 * calculated.
 */
type SummaryLineBuilder = (
  context: OperationContext,
  draft: OperationDraft,
  enteredDraft: OperationDraft,
) => (SummaryLine | false | null | undefined)[];

const formatDollars = (value: TypedAmount): string => formatMoney(value);

function formatSignedChange(value: number, write: (value: number) => string): Pick<SummaryLine, 'value' | 'cls'> {
  const text = write(value);
  const sign = getFormattedNumberSign(text) && value;
  return { value: `${sign > 0 ? '+' : ''}${text}`, cls: getSignClass(sign) };
}

/**
 * Renders the difference in percent between the price that the user entered and the market price. Renders nothing if
 * the difference is below 0.05%.
 */
function renderPriceDeviation(share: number): MarkupPart {
  // Non-breaking spaces keep the text on one line on a phone.
  const deviationText = `(${T('ваша цена: {p}', { p: formatPercent(share) })})`.replaceAll(' ', '\u00a0');
  return Math.abs(share) >= 0.0005 && html` <span class="${getSignClass(share)}">${deviationText}</span>`;
}

function createBalanceLines(
  context: OperationContext,
  draft: OperationDraft,
  total: number | null,
): (SummaryLine | false)[] {
  const price = getPaymentAssetDollarPrice(context, draft);
  if (!isPaidWithPortfolioAsset(draft) || !price || total === null) return [];
  const { catsOn } = context;
  const fund = getCashFundCategoryAtTime(context, draft);
  const cat = getPaymentCategory(context, draft) ?? '';
  const t = getAssetTickerOrId(draft.fund);
  const before = isBuiltinStablecoinOption(draft.fund) ? 0 : getUnitsBeforeOperation(context, draft.fund, cat);
  const after = before + (draft.type === 'buy' ? -total : total) / price;
  const label = catsOn ? T('{t} в «{c}» после операции', { t, c: T(cat) }) : T('{t} после операции', { t });
  // If a sale costs more than it brings, the debt stays in the category that receives the money. Only a purchase can
  // use the cash fund.
  const borrowedLine =
    draft.type === 'buy' && after < -0.005 && catsOn && cat !== fund && !findShortageOfUnitsOrMoney(context, draft);
  return [
    { label, value: formatNumber(after), cls: after < -0.005 ? 'neg' : '' },
    borrowedLine && {
      label: T('Не хватит {v} {t} — они будут взяты из «{f}»', { v: formatNumber(-after), t, f: T(fund) }),
      value: '',
    },
  ];
}

const createTradeLines: SummaryLineBuilder = (context, draft) => {
  const { type, asset, price, fee } = draft;
  const buying = type === 'buy';
  const qty = draft.qty || 0;
  const { a, q } = engine.feeSplit(draft);
  // Without a price the sum of the trade is unknown.
  const isPriceKnown = !qty || Boolean(price);
  const sum = isPriceKnown ? qty * (price || 0) : null;
  const total = isPriceKnown ? engine.tradeMoney(draft) : null;
  const t = getAssetTickerOrId(asset);
  const market = context.price(asset ?? '');
  const isCurrent = isToday(context, draft.d) ? !isQuoteMissingOrOld(asset) : isAssetPriceOnDayKnown(asset, draft.d);
  const marketLabel = isCurrent ? T('Рыночная цена') : T('Последняя известная цена');
  const units = (value: number): string => `${formatQuantity(value)} ${t}`;
  return [
    { label: T('Сумма сделки'), value: formatDollars(sum) },
    Boolean(fee) && {
      label: T('Комиссия'),
      value: a ? [units(a), isPositiveAmount(price) && ` · ${formatDollars(a * price)}`] : formatDollars(q),
    },
    {
      label: T(buying ? 'Итого к оплате' : 'Итого к зачислению'),
      // On a phone this line may cover the payment field, so it also names the portfolio's money that will be spent.
      note: buying && isPaidWithPortfolioAsset(draft) && T('из {t}', { t: getAssetTickerOrId(draft.fund) }),
      value: formatDollars(total),
      total: true,
    },
    a > 0 && qty > 0 && { label: T(buying ? 'Поступит' : 'Спишется'), value: units(engine.tradeUnits(draft)) },
    ...createBalanceLines(context, draft, total),
    market !== null &&
      isPositiveAmount(price) && {
        label: marketLabel,
        value: [formatUsd(market), renderPriceDeviation(price / market - 1)],
      },
    !buying &&
      context.catsOn && {
        label: T('Есть в «{c}»', { c: T(draft.cat ?? '') }),
        value: units(getUnitsBeforeOperation(context, asset, draft.cat)),
      },
  ];
};

const valuation: SummaryLineBuilder = (context, draft) => {
  const { cat, value, income } = draft;
  if (value == null) return [];
  const change = value - getCategoryValueBeforeOperation(context, cat);
  const fund = T(getCashFundCategoryAtTime(context, draft));
  const settlement = change < 0 ? T('Зачислится в «{c}»', { c: fund }) : T('Будет взято из «{f}»', { f: fund });
  return [
    { label: T('Изменение'), ...formatSignedChange(change, formatDollars), total: true },
    { label: income ? T('Войдёт в доходность дня') : settlement, value: income && '✓' },
  ];
};

/**
 * Returns the average purchase price before and after a correction. Undefined for stablecoins, and if there is no
 * average price before or after it, for example because no units are left.
 */
function calculateAveragePrices(
  context: OperationContext,
  draft: OperationDraft,
): [before: number, after: number] | undefined {
  const asset = findAsset(context, draft.asset);
  if (!asset || engine.isStable(asset)) return undefined;
  const before = engine.avgPrice(asset.id);
  const after = engine.avgPriceWith(createOperationRecord(context, draft));
  return before === null || after === null ? undefined : [before, after];
}

const adjust: SummaryLineBuilder = (context, draft) => {
  const { value, asset, cat } = draft;
  if (value == null) return [];
  const units = value - getUnitsInLedger(context.before, asset, cat);
  const prices = context.edited || Math.abs(units) <= UNIT_EPSILON ? undefined : calculateAveragePrices(context, draft);
  const rises = prices && prices[1] > prices[0];
  const moved = prices && Math.abs(prices[1] / prices[0] - 1) >= 1e-6;
  return [
    {
      label: T('Изменение'),
      ...formatSignedChange(units, (size) => `${formatQuantity(size)} ${getAssetTickerOrId(asset)}`),
      total: true,
    },
    prices && {
      label: T('Средняя цена покупки'),
      value: [
        formatUsd(prices[0]),
        moved && html` → <span class="${rises ? 'neg' : 'pos'}">${formatUsd(prices[1])}</span>`,
      ],
    },
  ];
};

const transfer: SummaryLineBuilder = (context, draft) => {
  const { asset, toAsset, qty, toQty, cat } = draft;
  const given = context.offer(asset ?? '');
  const received = context.offer(toAsset ?? '');
  const [a, b] = [getAssetTickerOrId(asset), getAssetTickerOrId(toAsset)];
  const c = context.catsOn && T(cat ?? findDefaultCategory(context, draft));
  const marketAmount = calculateConvertedUnits(context, draft);
  const deviationFromMarket = marketAmount && isPositiveAmount(toQty) ? toQty / marketAmount - 1 : 0;
  return [
    given !== null &&
      received !== null && { label: T('Курс'), value: `1 ${a} = ${formatPrice(given / received)} ${b}` },
    {
      label: c ? T('Есть в «{c}»', { c }) : T('Всего в портфеле'),
      value: `${formatQuantity(getUnitsBeforeOperation(context, asset, cat))} ${a}`,
    },
    ...(isPositiveAmount(qty)
      ? [
          given !== null && { label: T('Сумма'), value: formatDollars(qty * given) },
          isPositiveAmount(toQty) && {
            label: c ? T('Спишется из «{c}»', { c }) : T('Спишется'),
            value: `${MINUS}${formatQuantity(qty)} ${a}`,
          },
          isPositiveAmount(toQty) && {
            label: c ? T('Зачислится в «{c}»', { c }) : T('Поступит'),
            value: `+${formatQuantity(toQty)} ${b}`,
            cls: 'pos',
            total: true as const,
          },
          Math.abs(deviationFromMarket) >= 0.0005 && {
            label: T('К рыночному курсу'),
            value: formatPercent(deviationFromMarket),
            cls: getSignClass(deviationFromMarket),
          },
        ]
      : []),
  ];
};

/**
 * Formats an exchange rate. A rate below 10 gets four decimals instead of two, because rounding it to 0.01 would be too
 * coarse.
 */
const formatExchangeRate = (rate: number, cur: string): string => formatMoney(rate, cur, { dec: rate < 10 ? 4 : 2 });

/**
 * Compares the exchange rate at which the user bought dollars, including the fee, with the current rate. `dollars` is
 * the value of the received coins, or null if it is unknown; `paid` is in the currency `cur`.
 */
function createExchangeRateLines(dollars: number | null, paid: number, cur: string): ReturnType<SummaryLineBuilder> {
  const exchangeRate = getCurrencyUnitsPerDollar(cur);
  const formatInCurrency = (value: TypedAmount): string => formatMoney(value, cur, { dec: 2 });
  const deviationFromMarket = dollars && exchangeRate ? dollars * exchangeRate - paid : null;
  return [
    Boolean(dollars) && {
      label: T('Ваш курс доллара с комиссией'),
      value: formatExchangeRate(paid / (dollars || 1), cur),
    },
    exchangeRate !== null && { label: T('Курс доллара сейчас'), value: formatExchangeRate(exchangeRate, cur) },
    deviationFromMarket !== null && {
      label: T('Переоценка по текущему курсу'),
      value: `${deviationFromMarket > 0 ? '+' : ''}${formatInCurrency(deviationFromMarket)} (${formatPercent(deviationFromMarket / paid)})`,
      cls: getSignClass(deviationFromMarket),
    },
  ];
}

/**
 * The dollar price at which the diary will count a coin or share that was bought with a national currency. On an
 * earlier day whose price nobody knows, it follows from what was paid.
 */
function getCountedDepositPrice(context: OperationContext, draft: OperationDraft): number | null {
  const { asset = '', d } = draft;
  const stored = getFiatDepositCoinDollarPrice(context, draft);
  if (stored !== null || isAssetPriceOnDayKnown(asset, d)) return stored ?? context.price(asset);
  return engine.opPrice({ id: '', t: context.at, ...createOperationRecord(context, draft) }, asset) || null;
}

const createFiatDepositLines: SummaryLineBuilder = (context, draft, enteredDraft) => {
  const { cur = '', asset, qty, rub, rubFee } = draft;
  const price = getCountedDepositPrice(context, draft);
  if (!isPositiveAmount(qty) || !isPositiveAmount(rub)) return [];
  const rate = calculateMissingDepositExchangeRate(enteredDraft);
  const usd = price === null ? null : qty * price;
  const formatInCurrency = (value: TypedAmount): string => formatMoney(value, cur, { dec: 2 });
  return [
    { label: T('Получите'), value: `${formatQuantity(qty)} ${getAssetTickerOrId(asset)}`, total: true },
    rate !== null && { label: T('Курс по сумме и полученному'), value: formatExchangeRate(rate, cur) },
    { label: T('В учёт, $'), value: formatDollars(usd) },
    isPositiveAmount(rubFee) && {
      label: T('Комиссия'),
      value: `${formatInCurrency(rubFee)} · ${formatPercent(rubFee / rub, 2, false)}`,
    },
    ...(isSameCurrencyDeposit(draft, findAsset(context, asset)) ? [] : createExchangeRateLines(usd, rub, cur)),
  ];
};

/** Returns the dollar value of a deposit, withdrawal, income or loss. Null if the quantity or the price is unknown. */
function calculateDollarValue(context: OperationContext, draft: OperationDraft): number | null {
  const { type, asset = '', price } = createOperationRecord(context, draft);
  // Without a typed price, a deposited or withdrawn stablecoin counts as one dollar, and everything else has the market
  // price.
  const isMoney = (type === 'deposit' || type === 'withdraw') && engine.isStable(findAsset(context, asset));
  const unitPrice = engine.unitWorth(price, isMoney, () => context.price(asset) ?? 0);
  return draft.qty && unitPrice ? draft.qty * unitPrice : null;
}

const createMovementLines: SummaryLineBuilder = (context, draft) => {
  const { cost } = createOperationRecord(context, draft);
  return isPositiveAmount(draft.qty)
    ? [
        { label: T('Сумма'), value: formatDollars(calculateDollarValue(context, draft)), total: true },
        Boolean(cost) && { label: T('Вложено'), value: formatDollars(draft.qty * (cost ?? 0)) },
      ]
    : [];
};

const loss: SummaryLineBuilder = (context, draft) =>
  isPositiveAmount(draft.qty)
    ? [
        {
          label: T('Убыток'),
          value: formatDollars(-(calculateDollarValue(context, draft) ?? NaN)),
          cls: 'neg',
          total: true,
        },
        { label: T('Войдёт в доходность дня'), value: '✓' },
      ]
    : [];

const realloc: SummaryLineBuilder = (context, { fromCat, toCat, value }) => {
  if (!isPositiveAmount(value) || !fromCat || !toCat) return [];
  return [
    { label: T(fromCat), value: formatDollars(getCategoryValueBeforeOperation(context, fromCat) - value) },
    { label: T(toCat), value: formatDollars(getCategoryValueBeforeOperation(context, toCat) + value) },
  ];
};

const LINES_BY_TYPE: Record<OperationDraft['type'], SummaryLineBuilder> = {
  buy: createTradeLines,
  sell: createTradeLines,
  transfer,
  deposit: (context, draft, enteredDraft) =>
    (getFiatDepositCurrency(draft) ? createFiatDepositLines : createMovementLines)(context, draft, enteredDraft),
  withdraw: createMovementLines,
  income: createMovementLines,
  loss,
  realloc,
  valuation,
  adjust,
  compose: () => [],
  note: () => [],
};

/**
 * Returns the dollar cost of the later purchases that were paid from outside, although a new deposit could have paid for
 * them. If the newest operations are entered first, there is no money yet when a purchase is entered, so it is paid from
 * outside. The deposit that really paid for it then counts the same money again. A purchase that the portfolio's other
 * money could have paid is left out, because the user has chosen to pay it from outside.
 */
function sumPurchasesProbablyPaidByDeposit(context: OperationContext, draft: OperationDraft): number {
  const { doc, at, before, edited } = context;
  const isMoney = (id?: string): boolean => isBuiltinStablecoinOption(id) || engine.isStable(findAsset(context, id));
  if (draft.type !== 'deposit' || !isMoney(draft.asset) || edited || isCoveredByImportedReport(context, draft))
    return 0;
  const heldMoney = sum(listActiveStablecoinIds(context), (id) => getUnitsInLedger(before, id));
  const moneyWithDeposit = (heldMoney + (draft.qty ?? 0)) * (1 + MAX_PRICE_ROUNDING);
  const costs = doc.ops
    .filter(({ type, fund, asset, api }) => type === 'buy' && fund === EXTERNAL_FUNDS && !isMoney(asset) && !api)
    .filter((purchase) => compareByTime(purchase, { d: draft.d, t: at }) > 0)
    .map((purchase) => engine.tradeMoney(purchase));
  return sum(costs.filter((cost) => cost > heldMoney && cost <= moneyWithDeposit));
}

function createWarnings(context: OperationContext, draft: OperationDraft): string[] {
  const { type, qty, rub, rubFee } = draft;
  const messages: string[] = [];
  if (isPositiveAmount(qty) && isPurchaseConsumedByFee(draft)) messages.push(T('Комиссия больше количества'));
  if (getFiatDepositCurrency(draft) && isPositiveAmount(rub) && isPositiveAmount(rubFee) && rubFee >= rub)
    messages.push(T('Комиссия не может быть больше суммы'));
  const short = hasOnlyMinorEdits(context, draft) ? null : findShortageOfUnitsOrMoney(context, draft);
  if (short) messages.push(describeShortage(short, getCashFundCategoryAtTime(context, draft)));
  if (isCoveredByImportedReport(context, draft) && type !== 'note') {
    const d = formatDate(context.doc.baseline?.d ?? '', 'num');
    messages.push(
      T(
        'Дата не позже {d} — этот день уже есть в истории Excel. Операция сохранится в журнале, но количество не изменит.',
        { d },
      ),
    );
  }
  const outside = sumPurchasesProbablyPaidByDeposit(context, draft);
  if (outside > 0) {
    messages.push(
      T(
        'Более поздние покупки на {v} оплачены внешними средствами. Если это те же деньги, выберите в этих покупках источник средств {t}, иначе они учтутся дважды.',
        { v: formatDollars(outside), t: getAssetTickerOrId(draft.asset) },
      ),
    );
  }
  return messages;
}

/**
 * Creates the summary of an operation's effects, with warnings. The forms for operations and for new assets show it
 * below their fields. `enteredDraft` must already contain the default choices, such as the asset and its category.
 */
export function summarizeOperation(context: OperationContext, enteredDraft: OperationDraft): OperationSummary {
  const draft = finalizeDraftAmounts(context, enteredDraft);
  const lines = LINES_BY_TYPE[draft.type](context, draft, enteredDraft).filter(
    (line) => line !== false && line != null,
  );
  return { lines: lines as SummaryLine[], warnings: createWarnings(context, draft) };
}

export function renderOperationSummary({ lines, warnings }: OperationSummary): Markup {
  const rows = lines.map(
    ({ label, note, value, cls, total }) =>
      html`<div class="${total && 'total'} ${!value && 'say'}"><dt>${label}${note && html`<small>${note}</small>`}</dt><dd class="num ${cls}">${value}</dd></div>`,
  );
  return html`<dl class="slip">${rows}</dl>
    ${warnings.map((text) => html`<p class="warnbox" role="status">${icon('info')}<span>${text}</span></p>`)}`;
}
