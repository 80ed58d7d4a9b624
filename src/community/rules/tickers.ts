/** The tickers of a person's favourite coins, and of a post. */

export const FAV_MAX = 10;

/** Asked of a text in upper case. */
export function isTicker(text: string): boolean {
  return /^[A-Z0-9.:_-]{1,20}$/.test(text);
}

/** From a list, or a text with spaces, commas or semicolons between them: the first ten that differ, in upper case. */
export function parseTickers(typed: readonly unknown[] | string | null | undefined): string[] {
  const pieces = Array.isArray(typed) ? typed : String(typed ?? '').split(/[\s,;]+/);
  const tickers = pieces.map((piece) =>
    String(piece ?? '')
      .toUpperCase()
      .trim(),
  );
  return [...new Set(tickers.filter(isTicker))].slice(0, FAV_MAX);
}
