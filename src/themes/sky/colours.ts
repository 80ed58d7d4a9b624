/** The colours that a look gives the sky. */

export interface Colours {
  light: boolean;
  /** Of what falls: the rain, or the far snow. */
  fall: string;
  /** The lit tops and the grey bellies of the clouds. */
  hi: string;
  lo: string;
}

/** Of an element that names a skin and a look, or stands in one. */
export function readColours(place: Element, fallToken: string, fallbacks: Omit<Colours, 'light'>): Colours {
  const style = getComputedStyle(place);
  const token = (name: string): string => style.getPropertyValue(name).trim();
  return {
    light: place.closest<HTMLElement>('[data-theme]')?.dataset['theme'] === 'light',
    fall: token(fallToken) || fallbacks.fall,
    hi: token('--cloud-hi') || fallbacks.hi,
    lo: token('--cloud-lo') || fallbacks.lo,
  };
}
