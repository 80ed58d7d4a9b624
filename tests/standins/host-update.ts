/** The host's side of an update. Nothing is fetched or run: a download takes a moment, and its file is only remembered. */

const STEPS = 4;
const STEP_MS = 150;

export function updater(progress: (done: number, total: number) => void) {
  let downloaded = false;
  return {
    atOnce: {
      installUpdate: () => (downloaded ? 'ok' : 'missing'),
      clearUpdate() {
        downloaded = false;
      },
    },
    later: {
      async downloadUpdate(_link: string, sha256: string, size: number) {
        for (let step = 1; step <= STEPS; step++) {
          await new Promise((done) => {
            setTimeout(done, STEP_MS);
          });
          progress(Math.round((size * step) / STEPS), size);
        }
        // No file has a digest of zeros: that is how a damaged download is tried.
        downloaded = /[^0]/.test(sha256);
        return downloaded ? { status: 1 } : { status: -1, text: 'sha256 differs' };
      },
    },
  };
}
