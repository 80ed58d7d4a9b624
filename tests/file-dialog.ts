import type { FileChooser, Page } from 'playwright-core';

/** The browser says so when more than five seconds lie between the press and the dialog: its machine stood still. */
const REFUSED = 'File chooser dialog can only be shown with a user activation.';

/** The file dialog that a press opens. As a person would, it presses again when the browser has refused the dialog. */
export async function fileDialog(page: Page, press: () => Promise<unknown>): Promise<FileChooser> {
  const opened = page.waitForEvent('filechooser');
  const refused = new Promise<null>((tell) => {
    page.on('console', (message) => message.text() === REFUSED && tell(null));
  });
  // A press that fails says what was in its way. The missing dialog would hide that.
  opened.catch(() => {});
  await press();
  return (await Promise.race([opened, refused])) ?? fileDialog(page, press);
}
