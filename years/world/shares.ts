/** The shares that people hold here, as the app's form stores them: of three exchanges, in three currencies. */
import { byTicker } from '../../server/simulated/instruments';

export const SHARES: Readonly<Record<string, { tv: string; cur: string } | undefined>> = {
  AAPL: { tv: 'NASDAQ:AAPL', cur: 'USD' },
  NFLX: { tv: 'NASDAQ:NFLX', cur: 'USD' },
  SBER: { tv: 'MOEX:SBER', cur: 'RUB' },
  SHEL: { tv: 'LSE:SHEL', cur: 'GBX' },
};

/** Of the shares that one share became so many of. */
export const SPLITS = Object.entries(SHARES).flatMap(([asset, share]) => {
  const split = share && byTicker(share.tv)?.split;
  return split ? [{ asset, ...split }] : [];
});
