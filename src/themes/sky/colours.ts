/** Reads the colours of clouds, rain and snow from the style sheets, which define them for light and dark mode. */

export interface SkyColours {
  light: boolean;
  /** The colour of the rain or of the distant snow. */
  fall: string;
  /** The colours of the clouds' tops (`hi`) and undersides (`lo`). */
  hi: string;
  lo: string;
}

/**
 * Returns the colours that the style sheets define for the element `place`, and `fallbacks` for those that they don't.
 * `fallToken` is the style property with the colour of the rain or snow.
 */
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
