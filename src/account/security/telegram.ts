/**
 * The card that links the account to the support's Telegram bot, which then also sends sign-in codes and reports new
 * sign-ins.
 */
import { renderSettingContentRow, renderSettingRow, renderSettingIcon } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { openLink } from '../../foundation/network/open-link';
import { html, type MarkupPart } from '../../foundation/text/markup';
import { sleep } from '../../foundation/time/waiting';
import { showRequestError } from '../client/show-request-error';
import { fetchTelegramState, TELEGRAM_HOST, createTelegramLink, unlinkTelegram } from '../session/telegram';
import { FormSheet } from '../sheets/form-sheet';
import {
  renderIntroParagraph,
  renderPasswordField,
  renderHintParagraph,
  renderNumberedSteps,
  renderTextWithSpinner,
} from '../sheets/form-parts';
import { validatePasswordNotEmpty } from '../sheets/validation';
import {
  renderButtonWithIcon,
  renderButtonRow,
  type SecurityCard,
  joinTextsWithDots,
  renderTitleWithBadge,
  SecurityCardDataLoader,
} from './cards';
import { toast } from '../../foundation/ui/toasts';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';

/**
 * Draws the Telegram card and runs the linking and unlinking. Linking starts in a sheet: the
 * password buys a one-time link, the link opens Telegram, and the code then polls the server until
 * the account is reported as linked. Polling loads `telegramData`, the same loader the card draws
 * from, so both see one state. Unlinking needs a confirmation but no password, and reloads that
 * loader afterwards.
 */
const POLL_MS = 2500;

function rows(): MarkupPart {
  if (!telegramData.data) return telegramData.placeholderMarkup();
  const { available, linked, bot: b, username, name } = telegramData.data;
  // Checked before `linked`, so an account that is already linked also sees just this hint,
  // without buttons, while the bot is unavailable.
  if (!available) return renderSettingContentRow(renderHintParagraph(T('Бот поддержки в Telegram сейчас недоступен.')));
  const sign = renderSettingIcon('send', linked);
  if (!linked) {
    const note = T(
      'Привяжите Telegram — коды входа с нового устройства и уведомления о новых входах будут приходить в бот @{b}, а не только на почту. Код придёт, даже если письмо задержится.',
      { b },
    );
    return [
      renderSettingRow({ lead: sign, title: T('Вход через бота Telegram'), note }),
      renderButtonRow(renderButtonWithIcon(html`data-tgon`, 'send', T('Привязать Telegram'), 'primary')),
    ];
  }
  const note = joinTextsWithDots(
    username ? `@${username}` : name,
    T('Коды входа с нового устройства и уведомления о новых входах приходят в Telegram и на почту.'),
  );
  return [
    renderSettingRow({ lead: sign, title: renderTitleWithBadge(T('Бот @{b}', { b }), T('привязан')), note }),
    renderButtonRow(
      renderButtonWithIcon(html`data-tgopen`, 'send', T('Открыть бота')),
      renderButtonWithIcon(html`data-tgoff`, 'close', T('Отвязать'), 'danger'),
    ),
  ];
}

export const telegramCard: SecurityCard = { key: 'tg', title: 'Telegram', rows };
export const telegramData = new SecurityCardDataLoader(
  fetchTelegramState,
  [telegramCard],
  'Привязка Telegram появится, когда обновится сервер приложения',
);

export function openTelegramHandle(handle: string | undefined): void {
  // Does nothing for a missing or empty handle, so callers can pass the field of a response that
  // may not be loaded yet.
  if (handle) openLink(`https://${TELEGRAM_HOST}/${handle}`);
}

export async function confirmAndUnlinkTelegram(): Promise<void> {
  const text = T(
    'Коды входа и уведомления о новых входах будут приходить только на почту. Привязать снова можно в любой момент.',
  );
  if (!(await askToConfirm(T('Отвязать Telegram?'), text, T('Отвязать'), true))) return;
  await unlinkTelegram().then(() => {
    toast(T('Telegram отвязан'));
    return telegramData.load();
  }, showRequestError);
}

async function waitUntilLinked({ sheet }: FormSheet, seconds: number): Promise<void> {
  // `performance.now()` isn't affected by changes of the device's clock. For 600 seconds the
  // deadline lies 600,000 ms ahead, which allows about 240 polls at most, and fewer when requests
  // are slow.
  const end = performance.now() + seconds * 1000;
  do {
    // Sleeping comes first because the user needs time to confirm in Telegram; the first request
    // leaves 2.5 seconds after the link was opened.
    await sleep(POLL_MS);
    // Checked after the pause and before the request, so closing the sheet stops the polling. When
    // time runs out, the sheet stays open and no message appears.
    if (sheet.closed || performance.now() > end) return;
    await telegramData.load(true);
  } while (!telegramData.data?.linked);
  sheet.close();
  toast(T('Telegram привязан: коды входа придут и туда'), 'ok', 3500);
}

function waitingStep(): MarkupPart {
  return [
    renderNumberedSteps(
      T('Откроется Telegram с ботом поддержки Jovimar.'),
      T('Нажмите «Запустить» (Start), затем ✅ «Привязать» — бот привяжет этот Telegram к аккаунту.'),
      T('Вернитесь сюда: привязка появится сама.'),
    ),
    renderTextWithSpinner(T('Жду подтверждения из Telegram…')),
    renderHintParagraph(T('Ссылка действует 10 минут и срабатывает один раз. Никому её не пересылайте.')),
  ];
}

export function openTelegramLinkSheet(): FormSheet {
  // Decides the step of the sheet: null asks for the password, a link shows the waiting step. It
  // belongs to one call, so a newly opened sheet starts with the password again.
  let link: string | null = null;

  async function begin(form: FormSheet): Promise<void> {
    const { url, ttl } = await createTelegramLink(form.value('pw'));
    // The user may have closed the sheet during the request; Telegram then must not open
    // unexpectedly.
    if (form.sheet.closed) return;
    openLink((link = url));
    // Not awaited, so that `begin` finishes now and `form.run` isn't kept waiting for the whole
    // polling. A missing or zero `ttl` counts as 600 seconds, the 10 minutes named in the hint.
    void waitUntilLinked(form, ttl || 600);
  }

  return new FormSheet({
    title: T('Привязать Telegram'),
    label({ isBusy }) {
      if (isBusy) return T('Проверяю…');
      return link ? T('Открыть Telegram') : T('Далее');
    },
    body: () =>
      link
        ? waitingStep()
        : [
            renderIntroParagraph(
              T('Подтвердите паролем аккаунта, что это вы: в привязанный Telegram будут приходить коды входа.'),
            ),
            renderPasswordField('pw', T('Пароль')),
          ],
    // Once there is a link, the button opens the same one again instead of requesting another.
    // Before that, `||` lets the request start only if `showProblem` returns a falsy value.
    onSubmit: (form) =>
      link
        ? openLink(link)
        : form.showProblem(validatePasswordNotEmpty(form.value('pw'))) || form.run(() => begin(form)),
  });
}
