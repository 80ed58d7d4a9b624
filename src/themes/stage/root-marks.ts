/**
 * Attributes ("data-…") and style properties ("--…") that the active theme sets on the page's root element, for the
 * style sheets to read.
 */

/** The values by the name of the attribute or style property. Null removes the attribute or property. */
export type RootMarks = Readonly<Record<string, string | null>>;

const writtenMarks = new Map<string, string>();

/**
 * Sets attributes and style properties on the root element. Values that haven't changed aren't written again, because
 * every change of this element makes the browser recalculate the styles of the whole page.
 */
export function setRootMarks(marks: RootMarks): void {
  const root = document.documentElement;
  for (const [name, value] of Object.entries(marks)) {
    if ((writtenMarks.get(name) ?? null) === value) continue;
    if (value === null) writtenMarks.delete(name);
    else writtenMarks.set(name, value);
    if (name.startsWith('--')) root.style.setProperty(name, value);
    else if (value === null) root.removeAttribute(name);
    else root.setAttribute(name, value);
  }
}

/** Removes everything that the theme has set on the root element. */
export function clearRootMarks(): void {
  setRootMarks(Object.fromEntries([...writtenMarks.keys()].map((name) => [name, null])));
}
