/** Reloads the page without asking the user, because its data is gone or outdated. */
export const reload = {
  isReloading: false,
  now(): void {
    reload.isReloading = true;
    location.reload();
  },
};

/**
 * Makes the browser ask for confirmation before the user closes or reloads the page, as long as `hasUnsavedData`
 * returns true. `reload.now` reloads without this question.
 */
export function confirmBeforeUnload(hasUnsavedData: () => boolean): void {
  addEventListener('beforeunload', (event) => {
    if (!reload.isReloading && hasUnsavedData()) event.preventDefault();
  });
}
