/** The timeframes that exchanges serve. MEXC calls two of them by names of its own. */
const LENGTHS: ReadonlyMap<string, number> = new Map([
  ['1s', 1000],
  ['1m', 60_000],
  ['5m', 300_000],
  ['15m', 900_000],
  ['30m', 1_800_000],
  ['1h', 3_600_000],
  ['4h', 14_400_000],
  ['1D', 86_400_000],
  ['1W', 604_800_000],
]);

export function lengthOf(tf: string): number | undefined {
  return LENGTHS.get(tf);
}

/** MEXC's codes are welcome wherever ours are. */
export function fromMexc(tf: string): string {
  return tf === '60m' ? '1h' : tf === '1d' ? '1D' : tf;
}

export function toMexc(tf: string): string {
  return tf === '1h' ? '60m' : tf === '1D' ? '1d' : tf;
}
