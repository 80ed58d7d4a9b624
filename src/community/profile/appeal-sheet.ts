/** The sheet in which a banned user appeals against the ban and reads the team's answer. Each ban allows one appeal. */
import type { ServerError } from '../../account/server-error';
import { server } from '../../account/server';
import { closeSheetOnUserChange } from '../../account/sheets/close-sheet-on-user-change';
import {
  renderInfoNote,
  renderErrorBox,
  renderIntroParagraph,
  renderHintParagraph,
  renderTextWithSpinner,
  renderWarningBox,
} from '../../account/sheets/form-parts';
import { T, appendReason } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { formatDate } from '../../foundation/time/date-text';
import { getDayOfMoment } from '../../foundation/time/clock';
import { delegateClicks } from '../../foundation/ui/click-delegation';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { parseTextDraft, DraftStorage } from '../../foundation/draft-storage';
import { retryAfterReconnect } from '../../foundation/network/retry-after-reconnect';
import { MAX_LENGTH, MIN_LENGTH } from '../rules/limits';
import type { AppealState } from '../rules/records';
import { refreshBanStatusWhileSheetIsOpen, refetchBanStatusInOpenSheets } from './ban-status';
import { renderTextAreaWithCounter } from './shared-markup';
import { openProfileSignInIfGuest } from './sign-in';
import { toast } from '../../foundation/ui/toasts';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { $ } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';

const STATUS_LABELS = new Map([
  ['new', ['На рассмотрении', 'warn']],
  ['accepted', ['Блокировка снята', 'pos']],
  ['rejected', ['Блокировка оставлена', 'neg']],
]);

function renderBan(ban: AppealState['banned']): Markup {
  if (!ban) return renderInfoNote('check', T('Аккаунт не заблокирован'));
  const end = Date.parse(ban.until ?? '');
  const u = ban.forever ? T('навсегда') : end ? T('до {d}', { d: formatDate(getDayOfMoment(end)) }) : '';
  return renderWarningBox(appendReason(T('Аккаунту запрещено писать в «Ruzer» {u}', { u }).trim(), ban.reason), 'lock');
}

function renderFiledAppeal(appeal: AppealState['appeal']): MarkupPart {
  if (!appeal) return null;
  const { status, text, answer } = appeal;
  const [verdict, tone = 'warn'] = STATUS_LABELS.get(status) ?? [];
  const reply = answer
    ? html`<div class="pv-answer"><h4 class="pv-label">${T('Ответ команды')}</h4><p class="pv-text">${answer}</p></div>`
    : status === 'new' && renderHintParagraph(T('Команда ответит здесь. Обычно это занимает не больше суток.'));
  return html`<section class="pv-part pv-plate"><h3 class="pv-label">${T('Ваша апелляция')}
    <span class="badge pv-verdict ${tone}">${verdict ? T(verdict) : status}</span></h3><p class="pv-text">${text}</p>${reply}</section>`;
}

function renderAppealForm(textLength: number, error: string, isSending: boolean): Markup {
  const ask = T(
    'Расскажите, почему блокировка ошибочна. Апелляцию прочитает команда Jovimar и ответит здесь. На одну блокировку — одна апелляция.',
  );
  return html`${renderIntroParagraph(ask)}${renderTextAreaWithCounter(T('Текст апелляции'), textLength, MAX_LENGTH.appeal, html`rows="5"`)}
    <div>${error && renderErrorBox(error)}</div>
    <button type="button" class="btn primary" data-send ${isSending && 'disabled'}>${icon('send')}${T('Отправить')}</button>`;
}

const drafts = new DraftStorage('appeal', parseTextDraft);

/** Opens the sheet for an appeal, or the sign-in sheet for a guest. */
export function openAppealSheet(): Sheet | undefined {
  if (openProfileSignInIfGuest()) return undefined;
  const userId = server.user()?.id ?? '';
  let draft = drafts.get(userId) ?? '';
  const sheet = openSheet({
    title: T('Апелляция на блокировку'),
    cls: 'au-sheet',
    body: renderTextWithSpinner(T('Загрузка…')),
    onClose: () => saveDraft(),
  });
  closeSheetOnUserChange(sheet);
  const readText = (): string => $<HTMLTextAreaElement>('textarea', sheet.body)?.value ?? '';
  const saveDraft = drafts.autosave(
    sheet.body,
    () => userId,
    () => readText() || draft || null,
  );
  let appealState: AppealState | null = null;
  let isSending = false;
  let error = '';

  function draw(): void {
    if (!appealState || sheet.closed) return;
    const form = appealState.can && renderAppealForm(readText().length, error, isSending);
    reconcileHtml(
      sheet.body,
      html`<div class="pv-stack">${renderBan(appealState.banned)}${renderFiledAppeal(appealState.appeal)}${form}</div>`,
    );
    const field = draft ? $<HTMLTextAreaElement>('textarea', sheet.body) : null;
    if (!field) return;
    field.value = draft;
    draft = '';
    draw();
  }

  async function fetchState(): Promise<void> {
    appealState = await server.authed<AppealState>('GET', '/appeal');
    if (!appealState.banned) refetchBanStatusInOpenSheets();
    draw();
  }

  async function load(): Promise<void> {
    try {
      await fetchState();
    } catch (failed) {
      const missing = (failed as ServerError).status === 404;
      appealState = null;
      reconcileHtml(
        sheet.body,
        renderWarningBox(missing ? T('Апелляции появятся после обновления сервера') : server.errorText(failed)),
      );
      retryAfterReconnect(() => !appealState && !sheet.closed, load);
    }
  }

  async function send(): Promise<void> {
    if (isSending) return;
    const text = readText().trim();
    isSending = text.length >= MIN_LENGTH.appeal;
    error = isSending ? '' : T('Опишите подробнее — хотя бы пару предложений');
    draw();
    if (!isSending) return;
    try {
      await server.authed('POST', '/appeal', { text });
      drafts.save(userId, null);
      toast(T('Апелляция отправлена'), 'ok');
      await load();
    } catch (failed) {
      error = server.errorText(failed);
    }
    isSending = false;
    draw();
  }

  sheet.body.addEventListener('input', draw);
  sheet.body.addEventListener('click', delegateClicks({ send }));
  refreshBanStatusWhileSheetIsOpen(sheet, async () => {
    if (appealState?.banned && !isSending) await fetchState();
  });
  void load();
  return sheet;
}
