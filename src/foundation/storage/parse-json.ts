/** Returns null for null and for a text that isn't valid JSON, such as a truncated one. */
export function parseJson<Value>(text: string | null): Value | null {
  try {
    return text === null ? null : (JSON.parse(text) as Value);
  } catch {
    return null;
  }
}
