/** A reload that the app itself needs, because its data are gone or too old: nobody is asked. */
export const reload = {
  wanted: false,
  now(): void {
    reload.wanted = true;
    location.reload();
  },
};
