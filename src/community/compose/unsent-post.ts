/** A post that was begun and is still here: never sent, or sent without an answer. */
import { saveDraftPictures } from '../../account/outbox/draft-pictures';
import { T, withReason } from '../../foundation/i18n';
import { recordOrEmpty, stringOrEmpty } from '../../foundation/type-guards';
import { SECOND } from '../../foundation/time/durations';
import { withTimeout } from '../../foundation/time/waiting';
import { withLoadingOverlay } from '../../foundation/ui/loading-overlay';
import { toast } from '../../foundation/ui/toasts';
import { Drafts } from '../../foundation/drafts';
import {
  fetchSubmittedRecord,
  isSameJson,
  type Submission,
  createSubmission,
  restoreSubmission,
} from '../kit/submission';
import type { FeedItem } from '../rules/records';
import type { ComposerInput } from './form';

export interface UnsentPost {
  typed: ComposerInput;
  /** Its pictures are kept under it. */
  draft: string;
  sending: Submission<ComposerInput>;
}

function typedOf(stored: unknown): ComposerInput {
  const text = (name: keyof ComposerInput): string => stringOrEmpty(recordOrEmpty(stored)[name]);
  const [title, source, sourceName] = [text('title'), text('source'), text('sourceName')];
  return { title, text: text('text'), tickers: text('tickers'), source, sourceName };
}

export const unsentPosts = new Drafts<UnsentPost>('post', (stored) => {
  const { typed, draft, sending = draft } = recordOrEmpty(stored);
  return typeof draft === 'string'
    ? { typed: typedOf(typed), draft, sending: restoreSubmission(sending, typedOf) }
    : null;
});

const BEGINNING = 60;
/** On a line that doesn't answer the field opens all the same: whoever sends from it hears then. */
const PATIENCE = 4 * SECOND;

/** Its writer has gone on from there, so he hears which text it is. */
export function showPublishedToast({ title, text = '' }: FeedItem): void {
  const signs = [...(title || text)];
  const beginning = signs.slice(0, BEGINNING).join('').trimEnd() + (signs.length > BEGINNING ? '…' : '');
  toast(withReason(T('Опубликовано'), beginning), 'ok', 3600);
}

/** The last text from here may have arrived without an answer. Then the field is free. */
export async function recoverPublishedPost(
  place: string,
  draft: string,
  published: (item: FeedItem) => void,
): Promise<void> {
  const item = await withLoadingOverlay(() =>
    withTimeout(fetchSubmittedRecord<FeedItem>(draft), PATIENCE).catch(() => null),
  );
  const before = unsentPosts.get(place);
  // Its answer may have come meanwhile.
  if (!item || before?.sending.unheard?.draft !== draft) return;
  const isChanged = !isSameJson(before.typed, before.sending.unheard.typed);
  unsentPosts.save(place, isChanged ? { ...before, sending: createSubmission() } : null);
  if (!isChanged) saveDraftPictures(before.draft, []);
  showPublishedToast(item);
  published(item);
}
