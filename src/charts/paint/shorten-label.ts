/**
 * Shortens a label until it fits. First it removes parts from the end, which are separated by " · ". If that isn't
 * enough, it removes everything from the first number on, because a number must not be cut.
 */
export function dropLabelPartsToFit(label: string, doesFit: (text: string) => boolean): string {
  const parts = label.split(' · ');
  while (parts.length > 1 && !doesFit(parts.join(' · '))) parts.pop();
  const text = parts.join(' · ');
  return doesFit(text) ? text : text.replace(/ \S*\d.*/, '');
}
