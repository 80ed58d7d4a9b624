/** The module `currency`: the currencies in which amounts are shown or money is held, and their rates at exchangers. */
import { T } from '../foundation/i18n';
import { logos } from '../foundation/logos';
import { html, type Markup } from '../foundation/text/markup';
import { getCurrencySign } from '../foundation/text/money';
import { QZ } from '../foundation/qz';
import { loadBanks, loadCurrenciesWithBanks, fetchBestBankRate } from './rates/exchangers';
import { DOLLAR_AND_COINS, NON_DOLLAR_FIATS, getCurrencyInfo } from './rates/catalog';
import { CURRENCY_PAIRS, HOLDABLE_CURRENCIES, STABLECOIN_INSTRUMENTS, USDT_INSTRUMENT } from './rates/instruments';
import { BESTCHANGE_PARTNER_ID, getExchangerOffersUrl, addPartnerId } from './rates/exchanger-urls';

function name(code: string): string {
  return T(getCurrencyInfo(code).name);
}

/** Draws a currency's flag over its symbol. The symbol stays visible when the flag's picture can't be loaded. */
function badge(code: string, extraClass = ''): Markup {
  const { flag } = getCurrencyInfo(code);
  const sign = getCurrencySign(code);
  return html`<span class="cur-flag ${extraClass}" aria-hidden="true">${flag && logos.img(flag)}<i>${sign.length > 3 ? sign.charAt(0) : sign}</i></span>`;
}

export const currency = {
  FIATS: NON_DOLLAR_FIATS,
  BASE: DOLLAR_AND_COINS,
  info: getCurrencyInfo,
  name,
  badge,
  STABLE: STABLECOIN_INSTRUMENTS,
  USDT: USDT_INSTRUMENT,
  FX: CURRENCY_PAIRS,
  MONEY: HOLDABLE_CURRENCIES,
  banks: loadBanks,
  bestCurrencies: loadCurrenciesWithBanks,
  bestRate: fetchBestBankRate,
  BC_REF: BESTCHANGE_PARTNER_ID,
  bestRef: addPartnerId,
  bestLink: getExchangerOffersUrl,
};

QZ.currency = currency;
