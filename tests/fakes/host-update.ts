/** Simulates how a native host downloads and installs an app update. Nothing is really downloaded or installed. */

const STEPS = 4;
const STEP_MS = 150;

export function createUpdater(progress: (done: number, total: number) => void) {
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
        // A hash of zeros stands for a damaged download.
        downloaded = /[^0]/.test(sha256);
        return downloaded ? { status: 1 } : { status: -1, text: 'sha256 differs' };
      },
    },
  };
}
