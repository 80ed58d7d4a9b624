/** Reloads the page without asking the user, because its data is gone or outdated. */
export const reload = {
  wanted: false,
  now(): void {
    reload.wanted = true;
    location.reload();
  },
};

/**
 * Makes the browser ask for confirmation before the user closes or reloads the page, as long as `hasUnsavedData`
 * returns true.
 */
export function confirmBeforeUnload(hasUnsavedData: () => boolean): void {
  addEventListener('beforeunload', (event) => {
    if (!reload.wanted && hasUnsavedData()) event.preventDefault();
  });
}
