/**
 * Shortens a label until it fits: first it removes the last parts, then everything from the first number on. A number
 * is never cut.
 */
export function shortenLabel(label: string, doesFit: (text: string) => boolean): string {
  const parts = label.split(' · ');
  while (parts.length > 1 && !doesFit(parts.join(' · '))) parts.pop();
  const text = parts.join(' · ');
  return doesFit(text) ? text : text.replace(/ \S*\d.*/, '');
}
