/** The names of languages and countries that the browser provides. */

type Names = Pick<Intl.DisplayNames, 'of'>;

const byLocale = new Map<string, Names | null>();

function namesIn(locale: string, type: 'language' | 'region'): Names | null {
  try {
    return new Intl.DisplayNames([locale], { type });
  } catch {
    return null;
  }
}

/** Returns an empty text if the browser has no name for the code. */
export function displayName(locale: string, type: 'language' | 'region', code: string): string {
  const key = `${type} ${locale}`;
  const names = byLocale.get(key) ?? namesIn(locale, type);
  byLocale.set(key, names);
  const name = names?.of(code) ?? '';
  return name === code ? '' : name;
}
