/** The rates of exchangers, which swap USDT for money at a bank. The app's server collects them. */
import type { BankRate, BankOffer } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { DAY } from '../../foundation/time/durations';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { getValueAtPath, arrayOrEmpty } from '../../foundation/type-guards';
import { parseNumber, parseText } from '../exchanges/adapters/adapter';

export interface ExchangerBank {
  id: number;
  name: string;
  /** How money is paid: 1 is electronic money, 2 cards, 3 banks, 4 money transfers. */
  type: number;
}

export interface ExchangerBankList {
  cur: string;
  give?: unknown;
  banks: ExchangerBank[];
}

export interface CurrencyWithBanks {
  cur: string;
  banks: unknown;
}

interface CachedAnswer<Value> {
  at: number;
  r: Value;
}

const FILE = 'qz-fxbanks';

const lists = new Map<string, CachedAnswer<ExchangerBankList>>();
let currencies: CachedAnswer<CurrencyWithBanks[]> | null = null;

function requireServer(): NonNullable<typeof QZ.server> {
  if (!QZ.server) throw new Error(T('Нужен сервер приложения'));
  return QZ.server;
}

function isFresh(kept: CachedAnswer<unknown> | null | undefined): boolean {
  return kept != null && !isOlderThan(kept.at, DAY);
}

function readList(answer: unknown, cur: string): ExchangerBankList {
  const banks = arrayOrEmpty(getValueAtPath(answer, 'banks'))
    .map((bank) => ({
      id: parseNumber(getValueAtPath(bank, 'id')) ?? 0,
      name: parseText(getValueAtPath(bank, 'name')),
      type: parseNumber(getValueAtPath(bank, 'type')) ?? 0,
    }))
    .filter(({ id, name }) => id > 0 && name !== '');
  return { cur, give: getValueAtPath(answer, 'give'), banks };
}

function loadBankList(cur: string): CachedAnswer<ExchangerBankList> | undefined {
  const entry = lists.has(cur) ? null : getValueAtPath(store.loadAux(FILE), cur);
  const moment = parseNumber(getValueAtPath(entry, 'at'));
  if (moment !== null) lists.set(cur, { at: moment, r: readList(getValueAtPath(entry, 'r'), cur) });
  return lists.get(cur);
}

function storeBankList(cur: string, entry: CachedAnswer<ExchangerBankList>): void {
  lists.set(cur, entry);
  const file = store.loadAux(FILE);
  store.saveAux(FILE, { ...(typeof file === 'object' ? file : null), [cur]: entry });
}

/**
 * Returns the banks of a currency. A recent list is returned from the cache, unless `force` is set. If the request
 * fails, the cached list is returned, however old it is. Throws if there is none.
 */
export async function loadBanks(currency: string, force = false): Promise<ExchangerBankList> {
  const kept = loadBankList(currency);
  if (kept && !force && isFresh(kept)) return kept.r;
  try {
    const list = readList(await requireServer().fxBanks(currency), currency);
    storeBankList(currency, { at: Date.now(), r: list });
    return list;
  } catch (error) {
    if (kept) return kept.r;
    throw error;
  }
}

/**
 * Returns the currencies for which the server knows exchangers. A recent list is returned from the cache. If the
 * request fails, returns the previous list, or an empty one.
 */
export async function loadCurrenciesWithBanks(): Promise<CurrencyWithBanks[]> {
  if (currencies && isFresh(currencies)) return currencies.r;
  try {
    const answer = await requireServer().fxBanks();
    const list = arrayOrEmpty(getValueAtPath(answer, 'currencies')).map((row) => ({
      cur: parseText(getValueAtPath(row, 'cur')),
      banks: getValueAtPath(row, 'banks'),
    }));
    currencies = { at: Date.now(), r: list };
  } catch {
    // The previous list is returned, if there is one.
  }
  return currencies?.r ?? [];
}

function readSide(side: unknown): BankOffer | null {
  const rate = parseNumber(getValueAtPath(side, 'rate'));
  if (rate === null || rate <= 0) return null;
  const reviews = parseNumber(getValueAtPath(side, 'reviews'));
  return { rate, exch: parseText(getValueAtPath(side, 'exch')), ...(reviews === null ? {} : { reviews }) };
}

function readLinks(links: unknown): BankRate['links'] {
  return links && typeof links === 'object'
    ? { buy: parseText(getValueAtPath(links, 'buy')), sell: parseText(getValueAtPath(links, 'sell')) }
    : null;
}

/**
 * Returns the best prices for buying and selling one USDT through a bank. Exchangers with many reviews are preferred.
 */
export async function fetchBestBankRate(bank: number): Promise<BankRate> {
  const answer = await requireServer().fxRate(bank);
  const named = getValueAtPath(answer, 'bank');
  return {
    ts: parseNumber(getValueAtPath(answer, 't')),
    at: Date.now(),
    buy: readSide(getValueAtPath(answer, 'buy')),
    sell: readSide(getValueAtPath(answer, 'sell')),
    bank: parseNumber(getValueAtPath(named, 'id')) === null ? { id: bank } : (named as { id: number; name?: string }),
    give: getValueAtPath(answer, 'give') ?? null,
    links: readLinks(getValueAtPath(answer, 'links')),
    minReviews: parseNumber(getValueAtPath(answer, 'minReviews')),
    pending: getValueAtPath(answer, 'pending') === true,
    error: parseText(getValueAtPath(answer, 'error')) || null,
  };
}
