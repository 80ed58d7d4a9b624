/**
 * The menu of the open portfolio's account connection. There the user can trade, load the history again, delete the
 * key, or turn the portfolio into an ordinary one.
 */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { convertAccountCorrectionsToUnitChanges } from '../../diary/ledger/convert-account-corrections';
import type { AccountConnection } from '../../diary/types';
import { openCategoriesSheet } from '../../forms/plan/categories-sheet';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import type { Sheet, SheetButton } from '../../foundation/ui/sheets/sheets';
import { api } from '../api';
import { hasChainHistory } from '../connection/chains';
import { getConnectionTitle, getReasonForNoUpdates, redrawConnectionCards } from './card/connection-card';
import { trackUserStartedSync, isSyncResultSaved, showSyncError } from './card/user-sync';
import { formatRetiredConnectionText } from './card/connection-status';
import { removeUnusedKeys, createOpenPortfolioConnectionGetter } from './connect/device-connections';
import { openEarnSheet } from './trade/earn-sheet';
import { openTradingIntro } from './trade/trading-intro';
import { openOrderSheet } from './trade/order-sheet';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { toast } from '../../foundation/ui/toasts';

/** A button that closes the menu and then runs an action. */
function createClosingButton(text: string, icon: string, action: () => unknown): SheetButton {
  const onClick = (sheet: Sheet): void => {
    sheet.close();
    action();
  };
  return { text, icon, onClick };
}

function openCategories(): void {
  if (!app.categoriesOn()) {
    app.setCategories(true);
    toast(T('Категории включены — вкладка «Портфель» вернулась'), 'ok');
  }
  openCategoriesSheet();
}

async function forbidTrading(sheet: Sheet): Promise<void> {
  if (!(await api.allowTrade(false))) return;
  sheet.close();
  redrawConnectionCards();
  toast(T('Торговля этим ключом запрещена'), 'ok');
}

function createTradingButtons(connection: AccountConnection): SheetButton[] {
  if (!api.tradeOn(connection)) return [createClosingButton(T('Разрешить торговлю…'), 'zap', openTradingIntro)];
  return [
    createClosingButton(T('Купить или продать'), 'zap', openOrderSheet),
    createClosingButton(T('Earn и стейкинг'), 'coins', openEarnSheet),
    { text: T('Запретить торговлю'), icon: 'lock', onClick: (sheet) => void forbidTrading(sheet).catch(showSyncError) },
  ];
}

async function reloadHistory(connection: AccountConnection): Promise<void> {
  const done = api.isWallet(connection) ? T('История кошелька загружена заново') : T('История счёта загружена заново');
  if (isSyncResultSaved(await trackUserStartedSync(api.syncAfresh({ history: true })))) toast(done, 'ok');
}

async function askAndRemoveKey(sheet: Sheet): Promise<void> {
  const getOpenConnection = createOpenPortfolioConnectionGetter();
  const text = T(
    'Ключ будет удалён с этого устройства. Портфель и его операции останутся; чтобы снова обновлять его, ключ нужно будет ввести заново.',
  );
  if (!(await askToConfirm(T('Удалить ключ?'), text, T('Удалить'), true))) return;
  sheet.close();
  const connection = getOpenConnection();
  const key = api.keyFor(connection);
  if (!connection || !key) return;
  if (!api.removeKey(key.id)) return toast(T('Не удалось удалить ключ'), 'err');
  connection.err = 'nokey';
  app.save();
  redrawConnectionCards();
  toast(T('Ключ удалён с этого устройства'), 'ok');
}

async function convertToOrdinaryPortfolio(sheet: Sheet, isWalletConnection: boolean): Promise<void> {
  const getOpenConnection = createOpenPortfolioConnectionGetter();
  const [title, text] = isWalletConnection
    ? [
        T('Отключить кошелёк?'),
        T(
          'Портфель перестанет обновляться из блокчейна. Его активы и операции останутся, и их можно будет менять вручную.',
        ),
      ]
    : [
        T('Отключить API?'),
        T(
          'Портфель перестанет обновляться со счёта. Его активы и операции останутся, и их можно будет менять вручную. Ключ будет удалён с этого устройства, если он не нужен другим портфелям.',
        ),
      ];
  if (!(await askToConfirm(title, text, T('Отключить'), true))) return;
  sheet.close();
  const doc = engine.get();
  const connection = getOpenConnection();
  if (!doc || !connection) return;
  const { ex, hint, chain, addr, since } = connection;
  doc.apiWas = { ex, ...(isWalletConnection ? { chain, addr } : { hint }), since, until: Date.now() };
  delete doc.settings.pfKind;
  delete doc.api;
  doc.ops = convertAccountCorrectionsToUnitChanges(doc);
  engine.replay();
  // The key is deleted only after the change was saved: until then the stored portfolio still needs it.
  if ((await app.afterDataChange(T('Теперь это обычный портфель'))) && !isWalletConnection) removeUnusedKeys();
}

function renderAbout(connection: AccountConnection): Markup {
  if (api.retired(connection.ex)) return html`<p class="sub">${formatRetiredConnectionText(connection)}.</p>`;
  const reason = getReasonForNoUpdates(connection);
  if (reason) return html`<p class="sub">${reason}</p>`;
  const ex = api.exName(connection.ex);
  if (!api.isWallet(connection))
    return html`<p class="sub">${T('Портфель обновляется со счёта {ex} сам: при запуске и каждые 5 минут, пока приложение открыто.', { ex })}</p>`;
  const what = hasChainHistory(connection.chain)
    ? T('Каждая транзакция адреса — пополнение или вывод в свой день, по цене закрытия того дня.')
    : T(
        'Для этой сети приходит баланс: то, что было при подключении, — начальный остаток, а изменения после — пополнения и выводы.',
      );
  return html`<div class="au-stack"><p class="sub">${T('Портфель обновляется из блокчейна сам: при запуске и каждые 5 минут, пока приложение открыто.')}</p>
    <p class="api-address">${connection.addr}</p><p class="hint">${what}</p></div>`;
}

export function openConnectionMenu(): void {
  const connection = api.link();
  if (!connection) return;
  const isWalletConnection = api.isWallet(connection);
  const hasKey = !isWalletConnection && api.keyFor(connection) !== null;
  const canSync = hasKey && !api.retired(connection.ex);
  const buttons = [createClosingButton(T('Категории'), 'layers', openCategories)];
  if (canSync && api.tradeSupported()) buttons.push(...createTradingButtons(connection));
  if (canSync || (isWalletConnection && hasChainHistory(connection.chain)))
    buttons.push(
      createClosingButton(T('Загрузить историю заново'), 'refresh', () =>
        reloadHistory(connection).catch(showSyncError),
      ),
    );
  if (hasKey)
    buttons.push({
      text: T('Удалить ключ с этого устройства'),
      icon: 'trash',
      onClick: (sheet) => void askAndRemoveKey(sheet),
    });
  buttons.push({
    text: T('Сделать обычным портфелем'),
    cls: 'danger',
    icon: 'edit',
    onClick: (sheet) => void convertToOrdinaryPortfolio(sheet, isWalletConnection),
  });
  // A sheet with stacked buttons shows the last button at the top.
  openSheet({
    title: getConnectionTitle(connection),
    cls: 'au-sheet api-menu',
    body: renderAbout(connection),
    stack: true,
    buttons: buttons.toReversed(),
  });
}
