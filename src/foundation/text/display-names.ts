/** The names of languages and countries that the browser provides. */

type Names = Pick<Intl.DisplayNames, 'of'>;

const displayNamesByKey = new Map<string, Names | null>();

function createDisplayNames(locale: string, type: 'language' | 'region'): Names | null {
  try {
    return new Intl.DisplayNames([locale], { type });
  } catch {
    return null;
  }
}

/** Returns an empty text if the browser has no name for the code. */
export function getDisplayName(locale: string, type: 'language' | 'region', code: string): string {
  const key = `${type} ${locale}`;
  const names = displayNamesByKey.get(key) ?? createDisplayNames(locale, type);
  displayNamesByKey.set(key, names);
  const name = names?.of(code) ?? '';
  return name === code ? '' : name;
}
