/** The colours of the sky in light and dark mode. */

export interface SkyColours {
  light: boolean;
  /** The colour of the rain or of the distant snow. */
  fall: string;
  /** The colours of the clouds' tops and undersides. */
  hi: string;
  lo: string;
}

/** Reads the colours from the style sheets, as they apply to the element `place`. */
export function readSkyColours(place: Element, fallToken: string, fallbacks: Omit<SkyColours, 'light'>): SkyColours {
  const style = getComputedStyle(place);
  const token = (name: string): string => style.getPropertyValue(name).trim();
  return {
    light: place.closest<HTMLElement>('[data-theme]')?.dataset['theme'] === 'light',
    fall: token(fallToken) || fallbacks.fall,
    hi: token('--cloud-hi') || fallbacks.hi,
    lo: token('--cloud-lo') || fallbacks.lo,
  };
}
