/** What the person put into a portfolio, apart from what the app notes there by itself while it is open. */
import { isReport } from '../../diary/days/day-views';
import { listOr, recordOr } from '../../foundation/untrusted';
import { digest } from './canonical';
import { type Copy, type Entry, type Loose, without } from './copy';
import { byId, stripped } from './fingerprint';

export const isImported = (day: unknown): boolean => isReport(recordOr(day));

/** Logos are looked for, and an exchange's prices noted, on every device. */
export const assetData = (asset: unknown): Loose => without(asset, ['logo', 'logoTried', 'apiPx']);

export function stakeData(stake: unknown): Loose {
  return { ...without(stake, ['endSeenAt']), src: without(recordOr(stake)['src'], ['checked']) };
}

export function userData(entry: Entry): Loose {
  const doc = stripped(entry);
  const { ex, chain, addr, hint } = recordOr(doc['api']);
  return {
    ...doc,
    settings: without(doc['settings'], ['repair150', 'ratesAskedAgain', 'preloadSeen']),
    // The rates of further currencies are filled into imported days too.
    days: listOr(doc['days'])
      .filter(isImported)
      .map((day) => without(day, ['fxs', 'fxb'])),
    assets: listOr(doc['assets']).map(assetData),
    stakes: listOr(doc['stakes']).map(stakeData),
    api: { ex, chain, addr, hint },
  };
}

/** Changes only with an entry made by hand: an exchange account's or a wallet's portfolio fills itself. */
export function handprint(copy: Copy): string {
  return digest(byId(copy).map((entry) => (entry.db['api'] ? entry.id : userData(entry))));
}
