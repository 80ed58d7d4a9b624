import { app } from '../../app/app';
import { getInstrumentTypeName } from '../../app/quotes/instrument-types';
import { engine } from '../../diary/engine';
import type { Asset } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { renderAssetIcon, icon } from '../../foundation/icons';
import { logos } from '../../foundation/logos';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { currency } from '../../market/currency';
import { getAmountCurrencies } from '../draft/amount-currencies';
import { isPositiveAmount } from '../draft/operation-draft';
import type { OperationFormValues } from '../fields/operation-form-values';
import { renderColorField } from '../fields/color-field';
import { type FormFields, renderOptionElements } from '../fields/form-fields';
import { isPaidWithPortfolioAsset } from '../draft/payment';
import { KNOWN_COINS } from './known-coins';
import { NEW_CATEGORY_OPTION } from '../fields/select-options';
import type { OperationFormState } from '../fields/operation-form-state';
import { formatPriceForInput } from '../fields/number-format';
import { type PendingAsset, createPendingAsset } from './pending-asset';
import { findAssetWithSameInstrument } from './existing-asset';
import type { InstrumentMatch, InstrumentSearch, InstrumentMarket } from './instrument-search';
import { DOLLAR_CODE } from './currency-search';
import { renderOperationSummary, summarizeOperation } from '../operation/operation-summary';
import { renderEarlierPurchaseHint, renderTradeAmountFields, renderFeeAndPaymentFields } from '../fields/trade-fields';
import { renderSegmentedControl, renderSwitchRow } from '../../foundation/ui/choices';
import { formatMoney, formatUsd } from '../../foundation/text/money';

export interface AssetFormState {
  asset: PendingAsset;
  isNew: boolean;
  /**
   * When a new asset is added: the asset that the diary already has for the selected instrument, even if it is
   * archived. Undefined if there is none, and for the dollar and built-in stablecoins.
   */
  existingAsset: Asset | undefined;
  search: InstrumentSearch;
  fields: FormFields;
  /**
   * The first purchase of a new asset. Undefined while its switch in the form is off, and when an existing asset is
   * edited. `isUnanswered` means that no data source has returned a current price.
   */
  position?: { entry: OperationFormValues; view: OperationFormState; isUnanswered: boolean };
}

interface ResultRow {
  badge: Markup;
  name: string;
  besideName?: MarkupPart;
  details: string;
  right: MarkupPart;
  isChosen: boolean;
}

function isInPortfolio(ticker: string): boolean {
  return engine.activeAssets().some((asset) => asset.ticker === ticker);
}

/** The second line of a search result, with a note if the portfolio has the asset already. */
function describeMatch(text: string, match: InstrumentMatch): string {
  const picked = createPendingAsset(match);
  const isThere = picked.builtin
    ? isInPortfolio(picked.builtin)
    : findAssetWithSameInstrument(picked)?.archived === false;
  return isThere ? `${text} · ${T('уже в портфеле')}` : text;
}

function createResultRow(match: InstrumentMatch, asset: PendingAsset): ResultRow {
  switch (match.kind) {
    case 'builtin': {
      const one = engine.BUILTIN.find(({ id }) => id === match.id) ?? engine.BUILTIN[0];
      const sub = `${one.name} · ${isInPortfolio(one.ticker) ? T('уже в портфеле') : T('встроенный стейблкоин')}`;
      return {
        badge: renderAssetIcon(one, 'sm'),
        name: one.ticker,
        details: sub,
        right: formatMoney(1, 'USD', { dec: 0 }),
        isChosen: asset.builtin === one.id,
      };
    }
    case 'pair': {
      const { base, sym, stock, p } = match.pair;
      const ticker = stock ? `${base.slice(0, -2).toUpperCase()}on` : base.toUpperCase();
      const badge = renderAssetIcon({ kind: 'market', ticker, color: KNOWN_COINS.get(ticker)?.color }, 'sm');
      return {
        badge,
        name: base,
        details: describeMatch(stock ? `${T('Токен акции')} · ${sym}` : sym, match),
        right: formatUsd(p),
        isChosen: asset.sym === sym,
      };
    }
    case 'listed': {
      const { tv, symbol, name, exchange, type, cur, logo } = match.found;
      return {
        badge: logos.badge({ src: 'tv', sym: tv, name: symbol, logo }),
        name: symbol,
        besideName: html`<small>${exchange}</small>`,
        details: describeMatch(name, match),
        right: html`${getInstrumentTypeName(type)}${cur && html`<small>${cur}</small>`}`,
        isChosen: asset.tv === tv,
      };
    }
    case 'money':
      return {
        badge: logos.badge({ name: match.code, sym: match.code, logo: currency.info(match.code).flag }),
        name: match.code,
        details: describeMatch(match.name, match),
        right: match.code === DOLLAR_CODE ? formatMoney(1, 'USD', { dec: 0 }) : `${match.code}USD`,
        isChosen: asset.ticker === match.code,
      };
  }
}

function renderResults({ search, asset }: AssetFormState): MarkupPart {
  const { statusMessage: status } = search;
  const results = status && !status.failed ? [] : search.getResults();
  const rows = results.map((found, place) => {
    const { badge, name, besideName: aside, details: sub, right, isChosen: chosen } = createResultRow(found, asset);
    return html`<button type="button" class="row as" data-pick="${place}" aria-pressed="${String(chosen)}">${badge}
        <span><span class="row-t"><span class="ell">${name}</span>${aside}</span><span class="row-s ell">${sub}</span></span>
        <span class="row-r num">${right}</span></button>`;
  });
  const found = results.length > 0 && html`<div class="rows picks">${rows}</div>`;
  return html`${found}
    ${status && (status.failed ? html`<p class="warnbox" role="status">${icon('info')}<span>${status.text}</span></p>` : html`<p class="hint" role="status">${status.text}</p>`)}
    ${search.isEmpty && html`<p class="hint" role="status">${T('Ничего не найдено')}</p>`}`;
}

const MARKET_OPTIONS: readonly (readonly [InstrumentMarket, string])[] = [
  ['crypto', 'Криптовалюты'],
  ['listed', 'Акции и другие'],
  ['money', 'Валюта'],
];

const SEARCH_TEXTS: Record<
  InstrumentMarket,
  { label: string; hint?: string; placeholder: string; symbol: string; example: string }
> = {
  crypto: {
    label: 'Поиск инструмента',
    hint: 'криптовалюты, пары к USDT',
    placeholder: 'Например: TON, NVDA, TSLA',
    symbol: 'Символ инструмента',
    example: 'BTCUSDT',
  },
  listed: {
    label: 'Поиск на TradingView',
    hint: 'акции, индексы, металлы, облигации, валюты',
    placeholder: 'Например: AAPL, SBER, XAUUSD, SPX',
    symbol: 'Символ TradingView',
    example: 'NASDAQ:AAPL',
  },
  money: {
    label: 'Валюта',
    placeholder: 'Например: EUR, рубль, юань',
    symbol: 'Символ TradingView',
    example: 'FX_IDC:EURUSD',
  },
};

const CAPITALS = html`autocapitalize="characters" spellcheck="false"`;

function renderInstrument(state: AssetFormState): Markup {
  const { asset, existingAsset: known, search, fields } = state;
  const { label, hint, placeholder, symbol, example } = SEARCH_TEXTS[search.market];
  const t = asset.ticker ?? '';
  const manualFields = html`<div class="two">${fields.text('ticker', T('Тикер'), t, '', CAPITALS)}
    ${fields.text(search.market === 'crypto' ? 'sym' : 'tv', T(symbol), (search.market === 'crypto' ? asset.sym : asset.tv) ?? '', example, CAPITALS)}</div>`;
  const markets = renderSegmentedControl(
    MARKET_OPTIONS.map(([market, text]) => [market, T(text)] as const),
    search.market,
    'market',
  );
  const details = asset.builtin
    ? asset.builtin !== DOLLAR_CODE &&
      html`<div class="set"><span><b>${T('Стейблкоин {t}', { t })}</b>
      <small>${T('Встроенный актив: котировка не нужна, 1 {t} = 1 $.', { t })}</small></span><b class="num">${formatMoney(1, 'USD', { dec: 0 })}</b></div>`
    : html`${manualFields}${known?.archived === false && html`<p class="hint" role="status">${T('{t} уже есть в портфеле', { t: known.ticker })}</p>`}`;
  return html`<div class="field"><div class="field-l">${T('Тип инструмента')}</div>${markets}</div>
    ${fields.search(T(label), search.query, T(placeholder), hint && T(hint))}${renderResults(state)}
    ${details}`;
}

function renderCategoryField({ asset, fields }: AssetFormState): MarkupPart {
  if (!app.categoriesOn()) return false;
  const names = engine.get()?.categories.map(({ name }) => ({ value: name, text: T(name) })) ?? [];
  names.push({ value: NEW_CATEGORY_OPTION, text: `＋ ${T('Новая категория…')}` });
  return fields.select(
    'cat',
    T('Категория'),
    renderOptionElements(names, asset.cat, asset.cat && T(asset.cat)),
    asset.cat,
  );
}

/**
 * Hints for the purchase of a currency whose exchange rate is unavailable. `paid` is shown if the purchase is paid with
 * an asset of the portfolio, and asks for a price. `outside` is shown if the money comes from outside the portfolio,
 * and says that the price can be left empty.
 */
const MISSING_RATE_HINTS = {
  paid: 'Курс этой валюты сейчас никто не сообщает. Впишите цену сами: сколько долларов стоит единица.',
  outside:
    'Курс этой валюты сейчас никто не сообщает. Впишите цену сами: сколько долларов стоит единица. Или оставьте её пустой: она найдётся позже.',
};

function renderFirstPosition({ asset, search, position, fields }: AssetFormState): MarkupPart {
  if (!position) return false;
  const { entry, view, isUnanswered } = position;
  const { draft, context } = view;
  fields.currencies = getAmountCurrencies(context, draft);
  const beside = asset.builtin ? {} : { hint: T('день покупки'), note: renderEarlierPurchaseHint(context, draft) };
  const when = html`<div class="two">${fields.dayAndTime(draft.d, draft.time, beside)}</div>`;
  if (asset.builtin) {
    return html`${fields.amount('qty', T('Количество'), draft.qty)}${when}<p class="hint">${T('Добавится как пополнение портфеля.')}</p>`;
  }
  const labels = { qty: T('Количество'), price: T('Цена покупки, $'), sum: T('Сумма, $') };
  const lacksRate = isUnanswered && search.market === 'money' && !isPositiveAmount(draft.price);
  return html`${renderTradeAmountFields({ ...view, draft: entry.draft }, { labels, price: formatPriceForInput(draft.price) || undefined })}
    ${lacksRate && html`<p class="hint" role="status">${T(isPaidWithPortfolioAsset(draft) ? MISSING_RATE_HINTS.paid : MISSING_RATE_HINTS.outside)}</p>`}
    ${renderFeeAndPaymentFields(view, asset.ticker ?? '', 'Из {t} ({b})')}${when}
    ${isPositiveAmount(draft.qty) && renderOperationSummary(summarizeOperation(context, draft))}`;
}

export function renderAssetFields(state: AssetFormState): Markup {
  const { asset, isNew, fields, position } = state;
  const hasInstrument = asset.kind === 'market' || (isNew && asset.builtin !== undefined);
  const category = renderCategoryField(state);
  const name = fields.text('name', T('Название'), asset.name, T('Например, Toncoin'));
  const lastSwitch = isNew
    ? renderSwitchRow(
        position !== undefined,
        'position',
        T('Сразу добавить позицию'),
        T('Актив появится в Обзоре и на графиках'),
      )
    : renderSwitchRow(asset.archived === true, 'archived', T('В архиве'), T('Скрыть из списков (история сохранится)'));
  return html`<div class="form">${hasInstrument && renderInstrument(state)}
    ${category ? html`<div class="two">${name}${category}</div>` : name}
    ${renderColorField(state.asset.color)}
    ${lastSwitch}
    ${renderFirstPosition(state)}</div>`;
}
