/** What somebody has written and not sent waits for him on this device, whatever closes: the sheet, the page or the app. */
import { loadAux, saveAux } from './storage/aux-records';
import { isRecord, arrayOrEmpty } from './type-guards';

const FILE = 'qz-unsent';
const MOST = 30;
const PAUSE = 400;

interface Left {
  place: string;
  written: unknown;
}

/** Read anew each time: another tab may have sent one. The newest is the last. */
function all(): Left[] {
  return arrayOrEmpty(loadAux(FILE)).filter((one): one is Left => isRecord(one) && typeof one['place'] === 'string');
}

export class Drafts<Written> {
  /** `read` makes of a stored record what was written; null when it is none. */
  constructor(
    private readonly kind: string,
    private readonly read: (stored: unknown) => Written | null,
  ) {}

  /** `place`: who writes, and where. */
  get(place: string): Written | null {
    const found = all().find((one) => one.place === `${this.kind} ${place}`);
    return found ? this.read(found.written) : null;
  }

  /** Null: nothing was written, or it has been sent. */
  save(place: string, written: Written | null): void {
    const before = all();
    const others = before.filter((one) => one.place !== `${this.kind} ${place}`);
    const left = written === null ? [] : [{ place: `${this.kind} ${place}`, written }];
    if (others.length + left.length > 0 || before.length > 0) saveAux(FILE, [...others, ...left].slice(-MOST));
  }

  /** Keeps what is being written in `body` at every pause, and when the page goes. To be called at the end. */
  autosave(body: HTMLElement, place: () => string, written: () => Written | null): () => void {
    let timer: ReturnType<typeof setTimeout> | undefined;
    // Another tab may have left something here, of which an empty field knows nothing.
    let isOwn = this.get(place()) !== null;
    const keep = (): void => {
      clearTimeout(timer);
      const now = written();
      if (now !== null || isOwn) this.save(place(), now);
      isOwn ||= now !== null;
    };
    body.addEventListener('input', () => {
      clearTimeout(timer);
      timer = setTimeout(keep, PAUSE);
    });
    addEventListener('pagehide', keep);
    return () => {
      removeEventListener('pagehide', keep);
      keep();
    };
  }
}

/** Of a field alone. */
export const readTextDraft = (stored: unknown): string | null => (typeof stored === 'string' && stored ? stored : null);
