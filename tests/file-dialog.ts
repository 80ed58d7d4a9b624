import type { FileChooser, Page } from 'playwright-core';

/**
 * The browser's message when it refuses to open a file dialog, because more than five seconds have passed since the
 * click. This happens on a very busy machine.
 */
const REFUSED = 'File chooser dialog can only be shown with a user activation.';

/**
 * Calls `press`, which must click a button, and returns the file dialog that opens. Clicks again if the browser has
 * refused the dialog.
 */
export async function openFileDialog(page: Page, press: () => Promise<unknown>): Promise<FileChooser> {
  const opened = page.waitForEvent('filechooser');
  const refused = new Promise<null>((tell) => {
    page.on('console', (message) => message.text() === REFUSED && tell(null));
  });
  // Ignores the error of the missing dialog, because if the click itself fails, the click's own error is the useful
  // one.
  opened.catch(() => {});
  await press();
  return (await Promise.race([opened, refused])) ?? openFileDialog(page, press);
}
