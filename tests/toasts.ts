/**
 * Records the app's toasts, because they disappear after three seconds and a busy machine may check later than that.
 */
import type { Page } from 'playwright-core';

/** The texts of the page's toasts, oldest first. */
declare const told: string[];

/** Runs in the page before the app. */
export function recordToasts(): void {
  const told: string[] = [];
  Object.assign(globalThis, { told });
  new MutationObserver((changes) => {
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes]))
      if (node instanceof Element && node.matches('.toast')) told.push(node.textContent.replace(/\s+/g, ' ').trim());
  }).observe(document, { subtree: true, childList: true });
}

/** Waits for a toast with these words, and removes it and earlier ones from the list. */
export async function waitForToast(page: Page, words: string | RegExp): Promise<void> {
  const wanted = typeof words === 'string' ? words.replace(/\s+/g, ' ') : words;
  await page.waitForFunction((sought) => {
    const found = told.findIndex((text) => (typeof sought === 'string' ? text.includes(sought) : sought.test(text)));
    return told.splice(0, found + 1).length > 0;
  }, wanted);
}
