/**
 * Texts that the user has written but not sent. They are stored on this device and survive a closed sheet, page or app.
 * Only the newest drafts are kept.
 */
import { loadRecord, saveRecord } from './storage/aux-records';
import { isRecord, arrayOrEmpty } from './type-guards';

const RECORD_NAME = 'qz-unsent';
const MAX_DRAFTS = 30;
const SAVE_DELAY_MS = 400;

interface StoredDraft {
  place: string;
  written: unknown;
}

/**
 * Reads the drafts from the storage each time, because another tab may have changed them. The newest draft is the last.
 */
function readStoredDrafts(): StoredDraft[] {
  return arrayOrEmpty(loadRecord(RECORD_NAME)).filter(
    (one): one is StoredDraft => isRecord(one) && typeof one['place'] === 'string',
  );
}

export class DraftStorage<Written> {
  /**
   * `kind` separates the drafts of different forms. `parse` turns a stored value into a draft, and returns null for an
   * invalid one.
   */
  constructor(
    private readonly kind: string,
    private readonly parse: (stored: unknown) => Written | null,
  ) {}

  /**
   * Returns the stored draft, or null if there is none. `key` identifies the author and the place of the text, such as
   * a thread.
   */
  get(key: string): Written | null {
    const found = readStoredDrafts().find((one) => one.place === `${this.kind} ${key}`);
    return found ? this.parse(found.written) : null;
  }

  /** Stores the draft, or deletes the stored one if `draft` is null. */
  save(key: string, draft: Written | null): void {
    const before = readStoredDrafts();
    const others = before.filter((one) => one.place !== `${this.kind} ${key}`);
    const left = draft === null ? [] : [{ place: `${this.kind} ${key}`, written: draft }];
    if (others.length + left.length > 0 || before.length > 0)
      saveRecord(RECORD_NAME, [...others, ...left].slice(-MAX_DRAFTS));
  }

  /**
   * Stores the draft whenever the user pauses typing in `body`, and when the page closes. Returns a function that
   * stores the draft for the last time. The caller must call this function when the text field closes.
   */
  autosave(body: HTMLElement, getKey: () => string, getDraft: () => Written | null): () => void {
    let timer: ReturnType<typeof setTimeout> | undefined;
    // An empty field may delete the stored draft only if the field has shown or stored this draft itself. Otherwise
    // another tab may have stored it in the meantime.
    let isOwn = this.get(getKey()) !== null;
    const saveDraft = (): void => {
      clearTimeout(timer);
      const now = getDraft();
      if (now !== null || isOwn) this.save(getKey(), now);
      isOwn ||= now !== null;
    };
    body.addEventListener('input', () => {
      clearTimeout(timer);
      timer = setTimeout(saveDraft, SAVE_DELAY_MS);
    });
    addEventListener('pagehide', saveDraft);
    return () => {
      removeEventListener('pagehide', saveDraft);
      saveDraft();
    };
  }
}

/** Parses a stored draft that is a single text. Returns null for an empty text and for any other value. */
export const parseTextDraft = (stored: unknown): string | null =>
  typeof stored === 'string' && stored ? stored : null;
