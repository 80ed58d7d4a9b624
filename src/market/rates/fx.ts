/** The ruble rates of exchangers, which the Android app reads without a server. */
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

/** The best offers for buying and for selling USDT. One of them may be missing. */
export interface BestOffers {
  ts?: number;
  buy?: Offer | null;
  sell?: Offer | null;
}

/** Reads the offers and drops those without a positive rate. */
function readOffers(text: string | null): BestOffers {
  const pair = recordOrEmpty(parseJson(text)) as BestOffers;
  for (const side of ['buy', 'sell'] as const) if (!isPositive(pair[side]?.rate)) delete pair[side];
  return pair;
}

/**
 * Returns the best offers of exchangers with at least `minReviews` positive reviews. Throws outside the Android app, if
 * there are no offers, and if the rates for buying and selling are too far apart to be right.
 */
async function bestchange(minReviews = 5000): Promise<BestOffers> {
  if (!native.has('bestchange')) throw new Error(T('Курс BestChange доступен в приложении Android'));
  const answer = await native.call('bestchange', minReviews);
  if (answer.status < 0) throw new Error(answer.text || 'BestChange');
  const pair = readOffers(answer.text);
  const offers = [pair.buy, pair.sell].flatMap((offer) => offer ?? []);
  // When the two rates are far apart, one of them is an error, and it isn't known which one.
  if (rejectOutliers(offers, ({ rate }) => rate).length === 0) throw new Error('BestChange');
  return pair;
}

export const fx = { bestchange };

QZ.fx = fx;
