/** The menu for the connection of the open portfolio. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { resolveCorrections } from '../../diary/ledger/resolve-corrections';
import type { AccountLink } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import type { Sheet, SheetButton } from '../../foundation/ui/sheets/sheets';
import { api } from '../api';
import { hasHistory } from '../link/chains';
import { linkTitle, refresh } from './card/link-card';
import { trackUserSync, isSyncSaved, showSyncError } from './card/user-sync';
import { formatRetiredLinkText } from './card/card-status';
import { forgetUnused, trackOpenLink } from './connect/device-links';
import { earnSheet } from './trade/earn-sheet';
import { tradeIntro } from './trade/intro';
import { tradeSheet } from './trade/order-sheet';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { toast } from '../../foundation/ui/toasts';

/** A button that closes the menu and then runs an action. */
function leading(text: string, icon: string, go: () => unknown): SheetButton {
  const onClick = (sheet: Sheet): void => {
    sheet.close();
    go();
  };
  return { text, icon, onClick };
}

function categories(): void {
  if (!app.categoriesOn()) {
    app.setCategories(true);
    toast(T('Категории включены — вкладка «Портфель» вернулась'), 'ok');
  }
  QZ.forms?.categoriesEditor?.();
}

async function forbidTrading(sheet: Sheet): Promise<void> {
  if (!(await api.allowTrade(false))) return;
  sheet.close();
  refresh();
  toast(T('Торговля этим ключом запрещена'), 'ok');
}

function trading(of: AccountLink): SheetButton[] {
  if (!api.tradeOn(of)) return [leading(T('Разрешить торговлю…'), 'zap', tradeIntro)];
  return [
    leading(T('Купить или продать'), 'zap', tradeSheet),
    leading(T('Earn и стейкинг'), 'coins', earnSheet),
    { text: T('Запретить торговлю'), icon: 'lock', onClick: (sheet) => void forbidTrading(sheet).catch(showSyncError) },
  ];
}

async function readAnew(of: AccountLink): Promise<void> {
  const done = api.isWallet(of) ? T('История кошелька загружена заново') : T('История счёта загружена заново');
  if (isSyncSaved(await trackUserSync(api.syncAfresh({ history: true })))) toast(done, 'ok');
}

async function removeKey(sheet: Sheet): Promise<void> {
  const linkNow = trackOpenLink();
  const text = T(
    'Ключ будет удалён с этого устройства. Портфель и его операции останутся; чтобы снова обновлять его, ключ нужно будет ввести заново.',
  );
  if (!(await askToConfirm(T('Удалить ключ?'), text, T('Удалить'), true))) return;
  sheet.close();
  const of = linkNow();
  const key = api.keyFor(of);
  if (!of || !key) return;
  if (!api.removeKey(key.id)) return toast(T('Не удалось удалить ключ'), 'err');
  of.err = 'nokey';
  app.save();
  refresh();
  toast(T('Ключ удалён с этого устройства'), 'ok');
}

async function makeOrdinary(sheet: Sheet, wallet: boolean): Promise<void> {
  const linkNow = trackOpenLink();
  const [title, text] = wallet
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
  const of = linkNow();
  if (!doc || !of) return;
  const { ex, hint, chain, addr, since } = of;
  doc.apiWas = { ex, ...(wallet ? { chain, addr } : { hint }), since, until: Date.now() };
  delete doc.settings.pfKind;
  delete doc.api;
  doc.ops = resolveCorrections(doc);
  engine.replay();
  // The key is deleted only after the change was saved: until then the stored portfolio still needs it.
  if ((await app.afterDataChange(T('Теперь это обычный портфель'))) && !wallet) forgetUnused();
}

function about(of: AccountLink): Markup {
  if (api.retired(of.ex)) return html`<p class="sub">${formatRetiredLinkText(of)}.</p>`;
  const ex = api.exName(of.ex);
  if (!api.isWallet(of))
    return html`<p class="sub">${T('Портфель обновляется со счёта {ex} сам: при запуске и каждые 5 минут, пока приложение открыто.', { ex })}</p>`;
  const what = hasHistory(of.chain)
    ? T('Каждая транзакция адреса — пополнение или вывод в свой день, по цене закрытия того дня.')
    : T(
        'Для этой сети приходит баланс: то, что было при подключении, — начальный остаток, а изменения после — пополнения и выводы.',
      );
  return html`<div class="au-stack"><p class="sub">${T('Портфель обновляется из блокчейна сам: при запуске и каждые 5 минут, пока приложение открыто.')}</p>
    <p class="api-address">${of.addr}</p><p class="hint">${what}</p></div>`;
}

export function menu(): void {
  const of = api.link();
  if (!of) return;
  const wallet = api.isWallet(of);
  const keyHere = !wallet && api.keyFor(of) !== null;
  const served = keyHere && !api.retired(of.ex);
  const buttons = [leading(T('Категории'), 'layers', categories)];
  if (served && api.tradeSupported()) buttons.push(...trading(of));
  if (served || (wallet && hasHistory(of.chain)))
    buttons.push(leading(T('Загрузить историю заново'), 'refresh', () => readAnew(of).catch(showSyncError)));
  if (keyHere)
    buttons.push({
      text: T('Удалить ключ с этого устройства'),
      icon: 'trash',
      onClick: (sheet) => void removeKey(sheet),
    });
  buttons.push({
    text: T('Сделать обычным портфелем'),
    cls: 'danger',
    icon: 'edit',
    onClick: (sheet) => void makeOrdinary(sheet, wallet),
  });
  // A sheet with stacked buttons shows the last button at the top.
  openSheet({
    title: linkTitle(of),
    cls: 'au-sheet api-menu',
    body: about(of),
    stack: true,
    buttons: buttons.toReversed(),
  });
}
