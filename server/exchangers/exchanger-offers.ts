/** Reads the offers of all exchangers from an aggregator's file, and keeps the best ones for USDT at each bank. */
import { unzip, type UnzipFileInfo, type Unzipped } from 'fflate';
import { MINUTE } from '../../src/foundation/time/durations';
import { rejectOutliers } from '../../src/market/average/average';
import { createEventLoopYielder } from '../database/event-loop-yielder';
import { requireValue, requireNonEmptyRows } from '../dataset-cache/data-source-reader';
import type { DatasetSpec } from '../dataset-cache/dataset-cache';

/**
 * The address of the aggregator's file with the offers of all exchangers. The aggregator doesn't offer the file over
 * HTTPS.
 */
const ARCHIVE_URL = 'http://api.bestchange.ru/info.zip';
const MAX_UNPACKED_BYTES = 400 * 1024 * 1024;
const BYTES_PER_STEP = 128 * 1024;
/**
 * How many positive reviews an exchanger needs for its offers to be used. If none of the exchangers that buy USDT at a
 * bank has that many, the next number applies to this bank. The help of the app's settings names these numbers.
 */
const MIN_REVIEWS = [5000, 1000, 200];
/**
 * The names of USDT in the aggregator's file, which lists USDT separately for each network. The network with the lowest
 * fees comes first.
 */
const USDT_NAMES = [/^Tether.*BEP20/i, /^Tether.*TRC20/i, /^Tether.*USDT/i];
const CARD_NAME = /visa|master|карт/i;

/** An exchanger's offer to buy or sell USDT. `rate` is the price of one USDT in the bank's currency. */
interface Offer {
  rate: number;
  exch: string;
  reviews: number;
}

export interface Bank {
  /** The aggregator's id of the bank. */
  id: number;
  name: string;
  /** How money is paid: 1 is electronic money, 2 cards, 3 banks, 4 money transfers. */
  type: number;
  cur: string;
  buy: Offer | null;
  sell: Offer;
  minReviews: number;
}

export interface ExchangerOffers {
  /** The aggregator's id of USDT. */
  usdt: number;
  /** The banks for which at least one exchanger with enough reviews buys USDT. */
  banks: Bank[];
}

const CYRILLIC_DECODER = new TextDecoder('windows-1251');

function parseRows(file: Uint8Array | undefined): string[][] {
  return CYRILLIC_DECODER.decode(requireValue(file))
    .split(/\r?\n/)
    .map((line) => line.split(';'));
}

/**
 * Returns the rows of exchange rates in which the currency `id` is given or received. The file has about a million
 * rows, so it is read in steps.
 */
async function findRowsWith(id: string, file: Uint8Array): Promise<string[][]> {
  const bytes = Buffer.from(file.buffer, file.byteOffset, file.length);
  const matchingLine = new RegExp(`^(?:${id};|\\d+;${id};).*`, 'gm');
  const rows: string[][] = [];
  const yieldToOthers = createEventLoopYielder();
  for (let from = 0; from < bytes.length; await yieldToOthers()) {
    const to = bytes.indexOf('\n', from + BYTES_PER_STEP) + 1 || bytes.length;
    for (const [line] of bytes.toString('latin1', from, to).matchAll(matchingLine)) rows.push(line.split(';'));
    from = to;
  }
  return rows;
}

/**
 * Converts the `kind` of a payment method in the exchangers' file to a `Bank.type`. Returns undefined for kinds that
 * the app doesn't use, such as cash. Some files have only four kinds, with one for both cards and banks, so cards are
 * recognised there by their names. Such files list coins as electronic money.
 */
function getBankType(kind: number, name: string, hasFourKinds: boolean): number | undefined {
  if (hasFourKinds) return [1, CARD_NAME.test(name) ? 2 : 3, 4][kind];
  return kind >= 1 && kind <= 4 ? kind : undefined;
}

/**
 * Returns the best offers of a bank, or undefined if no exchanger with enough reviews buys USDT there. Outliers are
 * ignored, because a single exchanger's typing error would otherwise become the rate for everybody.
 */
function findBestOffers(buys: readonly Offer[], sells: readonly Offer[], minReviewSteps: readonly number[]) {
  const valid = new Set(rejectOutliers([...buys, ...sells], ({ rate }) => rate));
  const minReviews =
    minReviewSteps.find((minimum) => sells.some((offer) => valid.has(offer) && offer.reviews >= minimum)) ?? Infinity;
  const trusted = (offers: readonly Offer[]) =>
    offers.filter((offer) => valid.has(offer) && offer.reviews >= minReviews).toSorted((a, b) => a.rate - b.rate);
  const sell = trusted(sells).at(-1);
  return sell && { buy: trusted(buys)[0] ?? null, sell, minReviews };
}

function isWanted({ name, originalSize }: UnzipFileInfo): boolean {
  return /^bm_(cy|exch|bcodes|rates)\.dat$/.test(name) && originalSize <= MAX_UNPACKED_BYTES;
}

/**
 * Unzips the needed files of an archive with the offers of exchangers. This happens in another thread, so that it
 * doesn't block the server.
 */
function unzipArchive(archive: Buffer): Promise<Unzipped> {
  return new Promise((resolve, reject) => {
    unzip(archive, { filter: isWanted }, (error, files) => (error ? reject(error) : resolve(files)));
  });
}

async function parseOffers(archive: Buffer): Promise<ExchangerOffers> {
  const files = await unzipArchive(archive);
  const paymentMethods = parseRows(files['bm_cy.dat']);
  const parseNames = (file: string) => new Map(parseRows(files[file]).map(([id, name]) => [id, name]));
  const [currencies, exchangers] = [parseNames('bm_bcodes.dat'), parseNames('bm_exch.dat')];
  const usdt = Number(
    requireValue(USDT_NAMES.flatMap((form) => paymentMethods.filter(([, , name = '']) => form.test(name)))[0])[0],
  );

  // Each key consists of the ids of the given and the received payment method, separated by a semicolon.
  const offers = new Map<string, Offer[]>();
  const rates = await findRowsWith(String(usdt), requireValue(files['bm_rates.dat']));
  for (const [givenId, receivedId, exchanger, gives, gets, , reviewText = ''] of rates) {
    const rate = Number(givenId) === usdt ? Number(gets) / Number(gives) : Number(gives) / Number(gets);
    const exch = exchangers.get(exchanger);
    if (!exch || !(rate > 0 && rate < Infinity)) continue;
    const pairOffers = offers.get(`${givenId};${receivedId}`) ?? [];
    // The number before the dot counts the complaints, and the number after it the positive reviews.
    pairOffers.push({ rate: Number(rate.toPrecision(8)), exch, reviews: Number(reviewText.split('.')[1]) || 0 });
    offers.set(`${givenId};${receivedId}`, pairOffers);
  }

  // Some files state no reviews for any exchanger. All exchangers are used then, so that the banks still have rates.
  const hasReviews = [...offers.values()].some((pairOffers) => pairOffers.some(({ reviews }) => reviews > 0));
  const minReviewSteps = hasReviews ? MIN_REVIEWS : [0];
  const hasFourKinds = paymentMethods.every((row) => !(Number(row[5]) > 3));
  const banks = paymentMethods.flatMap(([id, , name = '', , code, kind]): Bank[] => {
    const cur = currencies.get(code);
    const type = getBankType(Number(kind), name, hasFourKinds);
    const best = findBestOffers(offers.get(`${id};${usdt}`) ?? [], offers.get(`${usdt};${id}`) ?? [], minReviewSteps);
    return cur && type && best ? [{ id: Number(id), name, type, cur, ...best }] : [];
  });
  return { usdt, banks: requireNonEmptyRows(banks) };
}

export const exchangerOffersDataset: DatasetSpec<ExchangerOffers> = {
  id: 'exchangers',
  intervalMs: 10 * MINUTE,
  fetchData: (reader) => reader.fetchNow(ARCHIVE_URL, parseOffers),
};
