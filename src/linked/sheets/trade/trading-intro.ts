/** The sheet in which the user allows trading. The permission applies to one key on one device. */
import { FormSheet } from '../../../account/sheets/form-sheet';
import { renderFormHeading, renderIntroParagraph } from '../../../account/sheets/form-parts';
import { on } from '../../../foundation/bus';
import { getErrorMessage } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { api } from '../../api';
import { redrawConnectionCards } from '../card/connection-card';
import { showMessageDialog } from '../../../foundation/ui/sheets/dialogs';
import { toast } from '../../../foundation/ui/toasts';
import { setLoadingOverlay } from '../../../foundation/ui/loading-overlay';

const PROTECTIONS = [
  'Ключ хранится только на этом устройстве, в защищённом хранилище системы. Страница приложения, сервер и облачная копия его не получают.',
  'Каждую заявку и каждый вывод из Earn или стейкинга вы подтверждаете в системном окне Android или Windows — там написано, что именно будет отправлено. Это окно не может нажать ни приложение, ни посторонний скрипт.',
  'Вывод средств с биржи невозможен: таких запросов приложение не отправляет, а ключ с правом вывода не принимается.',
  'Разрешение действует только для этого ключа и только на этом устройстве. Запретить торговлю можно в любой момент.',
];

const ADVICE = [
  'Создайте на бирже отдельный ключ с правами «Чтение» и «Торговля» — без вывода. Если биржа позволяет, привяжите его к своему IP-адресу.',
  'Держите на счёте только то, чем готовы торговать, и не давайте никому доступ к устройству без блокировки экрана.',
  'Рыночная заявка исполняется по текущей цене — возможно проскальзывание. Приложение не даёт инвестиционных рекомендаций: решение и ответственность за сделку — ваши.',
];

function renderPoints(title: string, sign: string, phrases: readonly string[]): Markup {
  const lines = phrases.map((phrase) => html`<li>${icon(sign)}${T(phrase)}</li>`);
  return html`${renderFormHeading(title)}<ul class="api-points">${lines}</ul>`;
}

/**
 * Renders two lists: what protects the exchange account when the app may trade, and what the user should do for its
 * safety.
 */
export function renderTradingSafetyAdvice(): Markup {
  return html`${renderPoints(T('Что защищает счёт'), 'shield', PROTECTIONS)}${renderPoints(T('Что сделать вам'), 'check', ADVICE)}`;
}

/**
 * Closes a trading sheet when another portfolio is opened, because the sheet's requests would go to the account of that
 * portfolio.
 */
export function closeSheetOnPortfolioChange(sheet: Sheet): Sheet {
  const unsubscribe = on('portfolio:changed', () => {
    unsubscribe();
    sheet.close();
  });
  return sheet;
}

const hideLoading = (): void => setLoadingOverlay(false);

async function allowTrading(sheet: Sheet): Promise<void> {
  setLoadingOverlay(true, T('Проверяем права ключа…'));
  const allowed = await api.allowTrade(true, hideLoading).finally(hideLoading);
  if (!allowed) return toast(T('Не подтверждено — торговля не разрешена'));
  sheet.close();
  redrawConnectionCards();
  toast(T('Торговля разрешена для этого ключа на этом устройстве'), 'ok', 3600);
}

/**
 * Opens the sheet in which the user allows trading. Returns null if the portfolio has no exchange account, or if the
 * native host is too old for trading.
 */
export function openTradingIntro(): Sheet | null {
  const connection = api.link();
  if (!connection || api.isWallet(connection)) return null;
  const title = T('Торговля по API');
  if (!api.tradeSupported()) {
    void showMessageDialog(title, T('Обновите приложение: торговля по API есть в версии 4.7.0 и новее'));
    return null;
  }
  let agreed = false;
  const what = T(
    'Приложение сможет отправлять с ключом {h} ({ex}) заявки спотового рынка, отменять их и выводить монеты из Earn и стейкинга.',
    { h: (api.keyFor(connection) ?? connection).hint ?? '', ex: api.exName(connection.ex) },
  );
  const form = new FormSheet({
    title,
    button: { icon: 'zap' },
    label: () => T('Разрешить торговлю'),
    body: () => html`${renderIntroParagraph(what)}${renderTradingSafetyAdvice()}
      <label class="chk-row"><input type="checkbox" ${agreed && 'checked'}>${T('Я понимаю риски и подтверждаю, что ключ не имеет права вывода')}</label>`,
    isBlocked: () => !agreed,
    explainError: getErrorMessage,
    onSubmit: (self) => self.run(() => allowTrading(self.sheet)),
  });
  // Without this class the sheet is wider, so that the checkbox is visible on computers without scrolling.
  form.sheet.el.classList.remove('au-sheet');
  form.sheet.body.addEventListener('change', ({ target }) => {
    agreed = (target as HTMLInputElement).checked;
    form.draw();
  });
  return closeSheetOnPortfolioChange(form.sheet);
}
