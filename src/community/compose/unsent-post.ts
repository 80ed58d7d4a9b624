/** A post that was begun and is still here: never sent, or sent without an answer. */
import { keepPictures } from '../../account/outbox/unsent-pictures';
import { T, withReason } from '../../foundation/i18n';
import { recordOr, textOr } from '../../foundation/untrusted';
import { SECOND } from '../../foundation/time/durations';
import { withTimeLimit } from '../../foundation/time/waiting';
import { underOverlay } from '../../foundation/ui/loading';
import { toast } from '../../foundation/ui/toasts';
import { Drafts } from '../../foundation/drafts';
import { arrived, isSame, type Sending, startSending, storedSending } from '../kit/sending';
import type { FeedItem } from '../rules/records';
import type { Typed } from './form';

export interface Written {
  typed: Typed;
  /** Its pictures are kept under it. */
  draft: string;
  sending: Sending<Typed>;
}

function typedOf(stored: unknown): Typed {
  const text = (name: keyof Typed): string => textOr(recordOr(stored)[name]);
  const [title, source, sourceName] = [text('title'), text('source'), text('sourceName')];
  return { title, text: text('text'), tickers: text('tickers'), source, sourceName };
}

export const unsent = new Drafts<Written>('post', (stored) => {
  const { typed, draft, sending = draft } = recordOr(stored);
  return typeof draft === 'string' ? { typed: typedOf(typed), draft, sending: storedSending(sending, typedOf) } : null;
});

const BEGINNING = 60;
/** On a line that doesn't answer the field opens all the same: whoever sends from it hears then. */
const PATIENCE = 4 * SECOND;

/** Its writer has gone on from there, so he hears which text it is. */
export function notifyPublished({ title, text = '' }: FeedItem): void {
  const signs = [...(title || text)];
  const beginning = signs.slice(0, BEGINNING).join('').trimEnd() + (signs.length > BEGINNING ? '…' : '');
  toast(withReason(T('Опубликовано'), beginning), 'ok', 3600);
}

/** The last text from here may have arrived without an answer. Then the field is free. */
export async function checkPublished(place: string, draft: string, published: (item: FeedItem) => void): Promise<void> {
  const item = await underOverlay(() => withTimeLimit(arrived<FeedItem>(draft), PATIENCE).catch(() => null));
  const before = unsent.get(place);
  // Its answer may have come meanwhile.
  if (!item || before?.sending.unheard?.draft !== draft) return;
  const isChanged = !isSame(before.typed, before.sending.unheard.typed);
  unsent.save(place, isChanged ? { ...before, sending: startSending() } : null);
  if (!isChanged) keepPictures(before.draft, []);
  notifyPublished(item);
  published(item);
}
