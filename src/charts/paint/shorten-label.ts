/** A label for a narrow place: its last parts go, then its figures. No figure is ever cut. */
export function shortenLabel(label: string, fits: (text: string) => boolean): string {
  const parts = label.split(' · ');
  while (parts.length > 1 && !fits(parts.join(' · '))) parts.pop();
  const text = parts.join(' · ');
  return fits(text) ? text : text.replace(/ \S*\d.*/, '');
}
