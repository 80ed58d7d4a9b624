/** The shares that people hold here, as the app's form stores them: of three exchanges, in three currencies. */
export const SHARES: Readonly<Record<string, { tv: string; cur: string } | undefined>> = {
  AAPL: { tv: 'NASDAQ:AAPL', cur: 'USD' },
  SBER: { tv: 'MOEX:SBER', cur: 'RUB' },
  SHEL: { tv: 'LSE:SHEL', cur: 'GBX' },
};
