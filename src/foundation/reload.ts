/** A reload that the app itself needs, because its data are gone or too old: nobody is asked. */
export const reload = {
  wanted: false,
  now(): void {
    reload.wanted = true;
    location.reload();
  },
};

/** The browser asks before the person closes or reloads a page that would lose something. */
export function confirmBeforeUnload(loses: () => boolean): void {
  addEventListener('beforeunload', (event) => {
    if (!reload.wanted && loses()) event.preventDefault();
  });
}
