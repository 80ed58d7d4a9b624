/** The colours that the look on screen gives the sky. */

export interface Colours {
  light: boolean;
  /** Of what falls: the rain, or the far snow. */
  fall: string;
  /** The lit tops and the grey bellies of the clouds. */
  hi: string;
  lo: string;
}

export function readColours(fallToken: string, fallbacks: Omit<Colours, 'light'>): Colours {
  const root = document.documentElement;
  const style = getComputedStyle(root);
  const token = (name: string): string => style.getPropertyValue(name).trim();
  return {
    light: root.dataset['theme'] === 'light',
    fall: token(fallToken) || fallbacks.fall,
    hi: token('--cloud-hi') || fallbacks.hi,
    lo: token('--cloud-lo') || fallbacks.lo,
  };
}
