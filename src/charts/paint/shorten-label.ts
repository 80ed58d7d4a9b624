/**
 * Shortens a label that doesn't fit. A label has parts separated by " · ", and the last parts are removed first. If the
 * first part alone is still too long, everything from its first number on is removed, because a cut number would be
 * wrong.
 */
export function dropLabelPartsToFit(label: string, doesFit: (text: string) => boolean): string {
  const parts = label.split(' · ');
  while (parts.length > 1 && !doesFit(parts.join(' · '))) parts.pop();
  const text = parts.join(' · ');
  return doesFit(text) ? text : text.replace(/ \S*\d.*/, '');
}
