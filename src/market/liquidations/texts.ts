/**
 * Formats the amounts and sides of liquidations, and reads the coin from a contract's name such as "1000PEPE".
 */
import { T } from '../../foundation/i18n';
import { LIQUIDATION_EXCHANGES, LIQUIDATION_EXCHANGE_NAMES } from '../events/recorded-events';
import type { Liquidation } from './types';
import { formatMoney } from '../../foundation/text/money';
import { formatNumber } from '../../foundation/text/numbers';

type Dollars = number | null | undefined;

export function getLiquidationExchangeName(id: string): string {
  return (Object.hasOwn(LIQUIDATION_EXCHANGE_NAMES, id) && LIQUIDATION_EXCHANGE_NAMES[id]) || id;
}

export const LIQUIDATION_EXCHANGE_OPTIONS: readonly (readonly [id: string, name: string])[] = LIQUIDATION_EXCHANGES.map(
  (id) => [id, getLiquidationExchangeName(id)],
);

/**
 * Formats dollars, from 1,000 on in thousands, millions or billions. An unknown amount is shown as a dash. `decimalsOf`
 * chooses the number of decimals for millions and billions.
 */
function formatAmount(dollars: Dollars, decimalsOf: (inUnit: number, billions: boolean) => number): string {
  if (dollars == null || !Number.isFinite(dollars)) return '—';
  const size = Math.abs(dollars);
  if (size >= 1e9) return T('{v} млрд $', { v: formatNumber(dollars / 1e9, decimalsOf(size / 1e9, true)) });
  if (size >= 1e6) return T('{v} млн $', { v: formatNumber(dollars / 1e6, decimalsOf(size / 1e6, false)) });
  if (size >= 1e3) return T('{v} тыс. $', { v: formatNumber(dollars / 1e3, size >= 1e5 ? 0 : 1) });
  return formatMoney(dollars, 'USD', { dec: 0 });
}

/**
 * Formats dollars. Amounts from 1,000 on are shown in thousands, millions or billions. An unknown amount becomes a
 * dash.
 */
export function formatLiquidationAmount(dollars: Dollars): string {
  return formatAmount(dollars, (inUnit, billions) => (!billions && inUnit >= 100 ? 0 : 2));
}

/** Formats an amount like `formatLiquidationAmount`, but with at most three digits, for narrow tables. */
export function formatShortLiquidationAmount(dollars: Dollars): string {
  return formatAmount(dollars, (inUnit) => (inUnit >= 100 ? 0 : inUnit >= 10 ? 1 : 2));
}

export function getPositionSideText(side: string): string {
  return side === 'long' ? T('Лонг') : T('Шорт');
}

/** Returns the coin of a contract without the contract's size: "PEPE" for "1000PEPE". */
export function getCoinWithoutContractSize(contract: string): string {
  return (contract.toUpperCase() || '?').replace(/^1(?:000)+(?=[A-Z])/, '').replace(/^1M(?=[A-Z])/, '');
}

/** Returns the price of one coin. The price of a contract such as "1000PEPE" is for a thousand coins. */
export function getPricePerCoin({ sym, price }: Pick<Liquidation, 'sym' | 'price'>): number {
  const lot = sym.slice(0, -getCoinWithoutContractSize(sym).length).toUpperCase();
  return price / (Number(lot.replace('M', '000000')) || 1);
}

/** Converts a typed coin to the form that filters and alerts store: only capital Latin letters and digits. */
export function normalizeCoinInput(text: string): string {
  return text
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
    .slice(0, 20);
}

export function formatLiquidationTitle({ sym, side, usd: size }: Pick<Liquidation, 'sym' | 'side' | 'usd'>): string {
  return T('{s}: ликвидация {d} на {v}', {
    s: sym,
    d: side === 'long' ? T('лонга') : T('шорта'),
    v: formatLiquidationAmount(size),
  });
}
