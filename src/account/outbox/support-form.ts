/** The sheet in which the user writes to the support: a question, a problem or an idea, with up to four pictures. */
import { redrawCurrentPage } from '../../app/pages/navigation';
import { state } from '../../app/state';
import { getErrorMessage, createUniqueId } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { openLink } from '../../foundation/network/open-link';
import { store } from '../../foundation/store';
import { setInnerHtml } from '../../foundation/text/markup';
import { recordOrEmpty, stringOrEmpty } from '../../foundation/type-guards';
import { preserveFocus } from '../../foundation/ui/focus';
import { DraftStorage } from '../../foundation/draft-storage';
import { disableWhilePending } from '../../foundation/ui/sheets/disable-while-pending';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { hasServerAddress } from '../client/server-addresses';
import { getSignedInUser } from '../client/account-record';
import { showRequestError } from '../client/show-request-error';
import { closeSheetOnUserChange } from '../sheets/close-sheet-on-user-change';
import { isTelegramHandle, fetchSupportTelegram, TELEGRAM_HOST } from '../session/telegram';
import { queueSupportMessage } from './messages';
import { waitUntilMessageSentOrFailed, deleteOutboxMessage, type OutboxMessage, queueOutboxMessage } from './outbox';
import { addPictures } from './pictures';
import { saveDraftPictures, loadDraftPictures } from './draft-pictures';
import { type SupportDraft, renderSupportForm } from './support-markup';
import './outbox.css';
import { toggleSwitch } from '../../foundation/ui/choices';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { toast } from '../../foundation/ui/toasts';

const MAX_PICTURE_KB = 700;
const MAX_TITLE_LENGTH = 80;

/** The Telegram name of the support bot, once the server has sent it. */
let supportBot: string | undefined;

const savedDrafts = new DraftStorage<SupportDraft>('support', (stored) => {
  const { id, topic, text, contact, withFacts } = recordOrEmpty(stored);
  if (typeof id !== 'string') return null;
  const words = { topic: stringOrEmpty(topic), text: stringOrEmpty(text), contact: stringOrEmpty(contact) };
  return { id, ...words, withFacts: withFacts === true, pictures: [] };
});

const buildBotLink = (name: string): string => `https://${TELEGRAM_HOST}/${name}?start=support`;

async function fetchSupportBot(): Promise<boolean> {
  const link = String((await fetchSupportTelegram().catch(() => null))?.url);
  const name = /\/(\w+)\?/.exec(link)?.[1];
  if (isTelegramHandle(name) && link === buildBotLink(name)) supportBot = name;
  return supportBot !== undefined;
}

async function pickPictures({ pictures }: SupportDraft): Promise<void> {
  const files = await store.openFiles('image/*', true).catch((error: unknown) => toast(getErrorMessage(error), 'err'));
  await addPictures(pictures, files ?? [], MAX_PICTURE_KB);
}

function queueDraft({ topic, text, contact, withFacts, pictures }: SupportDraft): Promise<OutboxMessage> {
  const message = text.trim();
  if (topic !== 'idea' || pictures.length > 0)
    return queueSupportMessage(topic, message, contact.trim(), withFacts, pictures);
  const title = (message.split('\n')[0] ?? '').slice(0, MAX_TITLE_LENGTH);
  return queueOutboxMessage('idea', { topic, title, text: message, contact: contact || null });
}

async function sendDraft(
  draft: SupportDraft,
  draftKey: string,
  sheet: Sheet,
  button: HTMLButtonElement,
): Promise<void> {
  if (draft.text.trim().length < 3) return toast(T('Напишите сообщение'), 'err');
  const message = await disableWhilePending(button, queueDraft(draft)).catch(showRequestError);
  if (!message) return;
  sheet.close();
  savedDrafts.save(draftKey, null);
  saveDraftPictures(draft.id, []);
  const isSent = await waitUntilMessageSentOrFailed(message);
  toast(
    isSent ? T('Сообщение отправлено') : T('Сообщение сохранено — оно уйдёт, когда подключится сервер'),
    'ok',
    3600,
  );
  if (['settings', 'set-about', 'voice'].includes(state.view ?? '')) redrawCurrentPage();
}

export function openSupportForm(topic = 'question'): void {
  const draftKey = `${getSignedInUser()?.id} ${topic === 'idea'}`;
  const savedDraft = savedDrafts.get(draftKey);
  const draft = savedDraft ?? {
    id: createUniqueId(),
    topic,
    text: '',
    contact: '',
    withFacts: topic !== 'idea',
    pictures: [],
  };
  /** Whether the saved draft can have pictures that aren't loaded yet. */
  let mayHavePictures = savedDraft !== null;
  const isBegun = (): boolean => mayHavePictures || draft.text.trim() !== '' || draft.pictures.length > 0;
  const sheet = openSheet({
    title: topic === 'idea' ? T('Предложить идею') : T('Написать в поддержку'),
    body: renderSupportForm(draft, supportBot),
    buttons: [
      {
        text: T('Отправить'),
        cls: 'primary',
        icon: 'send',
        onClick: (self, button) => void picturesRestored.then(() => sendDraft(draft, draftKey, self, button)),
      },
    ],
    onClose: () => {
      saveDraft();
      if (!isBegun()) saveDraftPictures(draft.id, []);
    },
  });
  closeSheetOnUserChange(sheet);
  const saveDraft = savedDrafts.autosave(
    sheet.body,
    () => draftKey,
    () => (isBegun() ? { ...draft, pictures: [] } : null),
  );

  function redraw(): void {
    if (sheet.closed) return;
    const refocus = preserveFocus('.support');
    setInnerHtml(sheet.body, renderSupportForm(draft, supportBot));
    refocus();
  }

  async function handleClick(button: HTMLElement): Promise<void> {
    const { topic: chosen, unpin, drop: waiting } = button.dataset;
    if ('bot' in button.dataset && supportBot) return openLink(buildBotLink(supportBot));
    if ('facts' in button.dataset) return void (draft.withFacts = toggleSwitch(button));
    if ('pick' in button.dataset) await pickPictures(draft);
    if (chosen) draft.topic = chosen;
    if (unpin) draft.pictures.splice(Number(unpin), 1);
    if ('pick' in button.dataset || unpin) saveDraftPictures(draft.id, draft.pictures);
    if (waiting) deleteOutboxMessage(waiting);
    redraw();
  }

  sheet.body.addEventListener('input', ({ target }) => {
    const { name, value } = target as HTMLInputElement;
    if (name === 'text' || name === 'contact') draft[name] = value;
  });
  sheet.body.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest('button');
    if (button) void handleClick(button);
  });
  async function restorePictures(): Promise<void> {
    const pictures = await loadDraftPictures(draft.id);
    mayHavePictures = false;
    draft.pictures.unshift(...pictures);
    if (pictures.length > 0) redraw();
  }
  const picturesRestored = savedDraft ? restorePictures() : Promise.resolve();
  if (!supportBot && hasServerAddress()) void fetchSupportBot().then((known) => known && redraw());
}
