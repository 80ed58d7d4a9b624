import { showRequestError } from '../../../account/client/show-request-error';
import { server } from '../../../account/server';
import { renderIntroParagraph } from '../../../account/sheets/form-parts';
import { T } from '../../../foundation/i18n';
import { disableWhilePending } from '../../../foundation/ui/sheets/disable-while-pending';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { openSignInIfGuest } from '../../kit/open-sign-in-if-guest';
import { REPORT_REASONS } from '../../rules/report-reasons';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { toast } from '../../../foundation/ui/toasts';

export function openProfileReportSheet(id: string): void {
  if (openSignInIfGuest(T('Чтобы пожаловаться, нужен аккаунт'))) return;
  const send = async (reason: string, sheet: Sheet, button: HTMLButtonElement): Promise<void> => {
    try {
      const { hidden } = await disableWhilePending(button, server.reportUser<{ hidden?: boolean }>(id, reason));
      sheet.close();
      toast(
        hidden ? T('Жалоба отправлена — фото и «о себе» скрыты до проверки') : T('Жалоба отправлена — спасибо'),
        'ok',
        3200,
      );
    } catch (error) {
      showRequestError(error);
    }
  };
  openSheet({
    title: T('Пожаловаться на профиль'),
    body: renderIntroParagraph(
      T(
        'Что не так с этим человеком? Три жалобы от разных людей скрывают фото и «о себе», а частые жалобы проверит команда.',
      ),
    ),
    stack: true,
    buttons: REPORT_REASONS.map(([reason, text]) => ({
      text: T(text),
      onClick: (sheet: Sheet, button: HTMLButtonElement) => void send(reason, sheet, button),
    })).toReversed(),
  });
}
