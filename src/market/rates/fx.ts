/** The ruble at the exchangers, as the Android app reads it by itself. */
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { parseJson } from '../../foundation/storage/parse-json';
import { isPositive, recordOrEmpty } from '../../foundation/type-guards';
import { rejectOutliers } from '../average/average';

interface Offer {
  /** Rubles for one USDT. */
  rate: number;
  exch: string;
  reviews?: number;
}

/** The best offers of both sides; one may be missing. */
export interface BestOffers {
  ts?: number;
  buy?: Offer | null;
  sell?: Offer | null;
}

/** A side without a rate above zero is missing. */
function read(text: string | null): BestOffers {
  const pair = recordOrEmpty(parseJson(text)) as BestOffers;
  for (const side of ['buy', 'sell'] as const) if (!isPositive(pair[side]?.rate)) delete pair[side];
  return pair;
}

/** Counts only exchangers with at least so many positive reviews. */
async function bestchange(minReviews = 5000): Promise<BestOffers> {
  if (!native.has('bestchange')) throw new Error(T('Курс BestChange доступен в приложении Android'));
  const answer = await native.call('bestchange', minReviews);
  if (answer.status < 0) throw new Error(answer.text || 'BestChange');
  const pair = read(answer.text);
  const offers = [pair.buy, pair.sell].flatMap((offer) => offer ?? []);
  // Sides far apart hold somebody's slip of the pen, and nobody knows which one it is.
  if (rejectOutliers(offers, ({ rate }) => rate).length === 0) throw new Error('BestChange');
  return pair;
}

export const fx = { bestchange };

QZ.fx = fx;
