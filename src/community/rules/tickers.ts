/** The tickers of a profile's favourite coins. A profile has at most `MAX_FAVORITE_COINS` of them. */

export const MAX_FAVORITE_COINS = 10;

/** Whether a text has the form of a ticker. Lower-case letters aren't accepted. */
export function isTicker(text: string): boolean {
  return /^[A-Z0-9.:_-]{1,20}$/.test(text);
}

/**
 * Reads tickers from a list, or from a text in which spaces, commas or semicolons separate them. Returns at most
 * `MAX_FAVORITE_COINS` different tickers in upper case.
 */
export function parseTickers(input: readonly unknown[] | string | null | undefined): string[] {
  const pieces = Array.isArray(input) ? input : String(input ?? '').split(/[\s,;]+/);
  const tickers = pieces.map((piece) =>
    String(piece ?? '')
      .toUpperCase()
      .trim(),
  );
  return [...new Set(tickers.filter(isTicker))].slice(0, MAX_FAVORITE_COINS);
}
