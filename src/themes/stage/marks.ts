/** What the theme on screen tells the style sheets through the page's root: "data-…" attributes and "--…" properties. */

/** Null takes a mark away. */
export type Marks = Readonly<Record<string, string | null>>;

const written = new Map<string, string>();

/** Only what differs is written: every change of the root has the whole page's style worked out anew. */
export function mark(marks: Marks): void {
  const root = document.documentElement;
  for (const [name, value] of Object.entries(marks)) {
    if ((written.get(name) ?? null) === value) continue;
    if (value === null) written.delete(name);
    else written.set(name, value);
    if (name.startsWith('--')) root.style.setProperty(name, value);
    else if (value === null) root.removeAttribute(name);
    else root.setAttribute(name, value);
  }
}

export function clearMarks(): void {
  mark(Object.fromEntries([...written.keys()].map((name) => [name, null])));
}
