/** Null for no text, and for one that is cut short or otherwise no JSON. */
export function parseJson<Value>(text: string | null): Value | null {
  try {
    return text === null ? null : (JSON.parse(text) as Value);
  } catch {
    return null;
  }
}
