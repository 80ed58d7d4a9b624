/** Renders the form in which users write to the support team, with the messages that are still waiting to be sent. */
import { choosePhraseForAmbiguousWord, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { shortenText } from '../../foundation/text/shorten';
import { hasServerAddress } from '../client/server-addresses';
import { type OutboxMessage, listOutboxMessages, type Picture } from './outbox';
import { renderEditablePictureTiles } from './pictures';
import { renderChoiceChips, renderSwitchRow } from '../../foundation/ui/choices';
import { formatRelativeTime } from '../../foundation/time/date-text';

export interface SupportDraft {
  topic: string;
  text: string;
  contact: string;
  withFacts: boolean;
  pictures: Picture[];
  /** The id under which the draft's pictures are stored. */
  id: string;
}

const TOPICS = new Map([
  ['bug', 'Ошибка'],
  ['question', 'Вопрос'],
  ['idea', 'Идея'],
  ['other', 'Другое'],
]);
const PROMPTS = new Map([
  ['bug', 'Что случилось и что вы делали перед этим…'],
  ['idea', 'Что добавить или изменить в приложении…'],
]);
const PREVIEW = 120;

export function renderFieldLabel(text: string, hint?: string): Markup {
  return html`<span class="field-l">${text}${hint && html`<small class="hint">${hint}</small>`}</span>`;
}

function botSection(bot: string): Markup {
  const note = T('Бот поддержки @{b}: ответ придёт прямо в Telegram. Или напишите здесь — ответ придёт в приложение.', {
    b: bot,
  });
  return html`<div class="support-bot"><button type="button" class="btn" data-bot>${icon('send')}${T('Написать в Telegram')}</button><p class="hint">${note}</p></div>`;
}

function waitingMessageRow({ id, kind, payload, createdAt }: OutboxMessage): Markup {
  const topic = payload.topic ?? kind;
  return html`<li>${icon(topic === 'idea' ? 'bulb' : 'chat')}<span class="stretch"><b>${T(TOPICS.get(topic) ?? 'Сообщение')}</b>
    <small>${shortenText(String(payload.text), PREVIEW)} · ${formatRelativeTime(createdAt)}</small></span>
    <button type="button" class="icon-btn" data-drop="${id}" aria-label="${T('Удалить')}">${icon('trash')}</button></li>`;
}

function waitingMessages(): MarkupPart {
  const rows = listOutboxMessages().map(waitingMessageRow);
  return (
    rows.length > 0 &&
    html`<div class="field">${renderFieldLabel(T('Ждут отправки'))}<ul class="support-waiting">${rows}</ul></div>`
  );
}

export function renderSupportForm(
  { topic, text, contact, withFacts: includesDiagnostics, pictures }: SupportDraft,
  botName: string | undefined,
): Markup {
  const topics = [...TOPICS].map(([key, name]) => [key, T(name)] as const);
  const facts = T('Приложить сведения об устройстве');
  const factsNote = T('Версия, система, язык, число дней и операций. Суммы и состав портфеля не передаются.');
  const noServer = T(
    'Сервер приложения ещё не подключён: сообщение сохранится на устройстве и уйдёт автоматически, когда он заработает.',
  );
  return html`<div class="form support">${botName && topic !== 'idea' && botSection(botName)}
    <div class="field">${renderFieldLabel(T(choosePhraseForAmbiguousWord('Тема', 'Тема обращения')))}${renderChoiceChips(topics, topic, 'topic')}</div>
    <label class="field">${renderFieldLabel(T('Сообщение'))}<span class="in area"><textarea name="text" rows="5" placeholder="${T(PROMPTS.get(topic) ?? 'Ваш вопрос…')}">${text}</textarea></span></label>
    <label class="field">${renderFieldLabel(T('Как с вами связаться'), T('необязательно'))}<span class="in"><input name="contact" value="${contact}" placeholder="${T('e-mail или Telegram')}" autocomplete="email"></span></label>
    <div class="field">${renderFieldLabel(T('Фото и скриншоты'), T('до 4 · необязательно'))}${renderEditablePictureTiles(pictures)}</div>
    ${renderSwitchRow(includesDiagnostics, 'facts', facts, factsNote)}
    ${!hasServerAddress() && html`<p class="warnbox">${icon('info')}${noServer}</p>`}${waitingMessages()}</div>`;
}
