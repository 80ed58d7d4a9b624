/** The module `currency`: the currencies in which amounts are shown or money is held, and their rates at exchangers. */
import { T } from '../foundation/i18n';
import { logos } from '../foundation/logos';
import { html, type Markup } from '../foundation/text/markup';
import { curSym } from '../foundation/text/money';
import { QZ } from '../foundation/qz';
import { banks, bestCurrencies, bestRate } from './rates/exchangers';
import { BASE, FIATS, info } from './rates/catalog';
import { FX, MONEY, STABLE, USDT } from './rates/instruments';
import { BC_REF, bestLink, bestRef } from './rates/exchanger-urls';

function name(code: string): string {
  return T(info(code).name);
}

/** Draws a currency's flag over its symbol. The symbol stays visible when the flag's picture can't be loaded. */
function badge(code: string, extraClass = ''): Markup {
  const { flag } = info(code);
  const sign = curSym(code);
  return html`<span class="cur-flag ${extraClass}" aria-hidden="true">${flag && logos.img(flag)}<i>${sign.length > 3 ? sign.charAt(0) : sign}</i></span>`;
}

export const currency = {
  FIATS,
  BASE,
  info,
  name,
  badge,
  STABLE,
  USDT,
  FX,
  MONEY,
  banks,
  bestCurrencies,
  bestRate,
  BC_REF,
  bestRef,
  bestLink,
};

QZ.currency = currency;
