/**
 * Returns the beginning of a text, with "…" if something is missing. Cuts between whole characters, because half an
 * emoji would be shown as an unknown character.
 */
export function shortenText(text: string, maxLength: number): string {
  const characters = [...text];
  return characters.length > maxLength ? `${characters.slice(0, maxLength).join('').trimEnd()}…` : text;
}
