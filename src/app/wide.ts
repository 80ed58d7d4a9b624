/**
 * Whether the screen is wide enough for the computer's layout, with a side bar and tables instead of a tab bar and
 * lists.
 */
export function isWideScreen(): boolean {
  return typeof matchMedia === 'function' && matchMedia('(min-width: 980px)').matches;
}
