/** Posts that were begun but not published, or whose publication the server hasn't confirmed. */
import { saveDraftPictures } from '../../account/outbox/draft-pictures';
import { T, appendReason } from '../../foundation/i18n';
import { shortenText } from '../../foundation/text/shorten';
import { recordOrEmpty, stringOrEmpty } from '../../foundation/type-guards';
import { SECOND } from '../../foundation/time/durations';
import { withTimeout } from '../../foundation/time/waiting';
import { withLoadingOverlay } from '../../foundation/ui/loading-overlay';
import { toast } from '../../foundation/ui/toasts';
import { DraftStorage } from '../../foundation/draft-storage';
import {
  fetchPublishedRecordOfDraft,
  isSameJson,
  type TextSubmissionState,
  createTextSubmissionState,
  parseStoredTextSubmissionState,
} from '../kit/text-submission';
import type { FeedItem } from '../rules/records';
import type { ComposerInput } from './validate-post';

export interface UnsentPost {
  typed: ComposerInput;
  /** The id of the draft, under which its pictures are stored. */
  draft: string;
  sending: TextSubmissionState<ComposerInput>;
}

function parseComposerInput(stored: unknown): ComposerInput {
  const text = (name: keyof ComposerInput): string => stringOrEmpty(recordOrEmpty(stored)[name]);
  const [title, source, sourceName] = [text('title'), text('source'), text('sourceName')];
  return { title, text: text('text'), tickers: text('tickers'), source, sourceName };
}

export const unsentPosts = new DraftStorage<UnsentPost>('post', (stored) => {
  const { typed, draft, sending = draft } = recordOrEmpty(stored);
  return typeof draft === 'string'
    ? { typed: parseComposerInput(typed), draft, sending: parseStoredTextSubmissionState(sending, parseComposerInput) }
    : null;
});

const PREVIEW_LENGTH = 60;
/**
 * How long the composer waits to learn whether the previous post was published, before it opens anyway. In
 * milliseconds.
 */
const RECOVERY_TIMEOUT = 4 * SECOND;

/**
 * Tells the user that a post was published. The message contains the beginning of its title or text, because the user
 * may already be writing the next post.
 */
export function showPublishedToast({ title, text = '' }: FeedItem): void {
  toast(appendReason(T('Опубликовано'), shortenText(title || text, PREVIEW_LENGTH)), 'ok', 3600);
}

/**
 * Asks the server whether the previous post, which it never confirmed, was published. If so, the stored draft is
 * deleted, or kept as a new post if the user has changed its text.
 */
export async function checkUnconfirmedPostOnServer(
  draftKey: string,
  draftId: string,
  onPublished: (item: FeedItem) => void,
): Promise<void> {
  const item = await withLoadingOverlay(() =>
    withTimeout(fetchPublishedRecordOfDraft<FeedItem>(draftId), RECOVERY_TIMEOUT).catch(() => null),
  );
  const unsent = unsentPosts.get(draftKey);
  // The response to the original request may have arrived in the meantime. There is nothing left to recover then.
  if (!item || unsent?.sending.unheard?.draft !== draftId) return;
  const isChanged = !isSameJson(unsent.typed, unsent.sending.unheard.typed);
  unsentPosts.save(draftKey, isChanged ? { ...unsent, sending: createTextSubmissionState() } : null);
  if (!isChanged) saveDraftPictures(unsent.draft, []);
  showPublishedToast(item);
  onPublished(item);
}
