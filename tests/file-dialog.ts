import type { FileChooser, Page } from 'playwright-core';

/**
 * The browser's message when more than five seconds pass between the click and the dialog, which happens on a very busy
 * machine.
 */
const REFUSED = 'File chooser dialog can only be shown with a user activation.';

/** Waits for the file dialog that a click opens. Clicks again if the browser has refused the dialog. */
export async function openFileDialog(page: Page, press: () => Promise<unknown>): Promise<FileChooser> {
  const opened = page.waitForEvent('filechooser');
  const refused = new Promise<null>((tell) => {
    page.on('console', (message) => message.text() === REFUSED && tell(null));
  });
  // If the click itself fails, its error is the useful one, not that of the missing dialog.
  opened.catch(() => {});
  await press();
  return (await Promise.race([opened, refused])) ?? openFileDialog(page, press);
}
