/**
 * Records the app's toasts, because they disappear after three seconds and a busy machine may check later than that.
 */
import type { Page } from 'playwright-core';

/** The texts of the page's toasts, oldest first. */
declare const told: string[];

/** Runs in the page before the app starts: adds the text of each new toast to the global variable `told`. */
export function recordToasts(): void {
  const told: string[] = [];
  Object.assign(globalThis, { told });
  new MutationObserver((changes) => {
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes]))
      if (node instanceof Element && node.matches('.toast')) told.push(node.textContent.replace(/\s+/g, ' ').trim());
  }).observe(document, { subtree: true, childList: true });
}

/**
 * Waits for a toast that contains these words. Removes this toast and all earlier ones from `told`, so that the next
 * call finds only later toasts.
 */
export async function waitForToast(page: Page, words: string | RegExp): Promise<void> {
  const wanted = typeof words === 'string' ? words.replace(/\s+/g, ' ') : words;
  await page.waitForFunction((sought) => {
    const found = told.findIndex((text) => (typeof sought === 'string' ? text.includes(sought) : sought.test(text)));
    return told.splice(0, found + 1).length > 0;
  }, wanted);
}
