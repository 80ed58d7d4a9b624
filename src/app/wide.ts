/** A computer's layout: side bar and tables in place of tab bar and lists. */
export function wide(): boolean {
  return typeof matchMedia === 'function' && matchMedia('(min-width: 980px)').matches;
}
