/** What the platform calls languages and countries. */

type Names = Pick<Intl.DisplayNames, 'of'>;

const byLocale = new Map<string, Names | null>();

function namesIn(locale: string, type: 'language' | 'region'): Names | null {
  try {
    return new Intl.DisplayNames([locale], { type });
  } catch {
    return null;
  }
}

/** Empty when the platform has no name for it. */
export function displayName(locale: string, type: 'language' | 'region', code: string): string {
  const key = `${type} ${locale}`;
  const names = byLocale.get(key) ?? namesIn(locale, type);
  byLocale.set(key, names);
  const name = names?.of(code) ?? '';
  return name === code ? '' : name;
}
