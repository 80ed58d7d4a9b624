/**
 * Deletes all portfolios from this device and starts a new diary. The account and its copy of the diary stay as they
 * are.
 */
import { cloud } from '../../account/cloud';
import { alerts } from '../../alerts/alerts';
import { app } from '../../app/app';
import { runAllOrLogErrors } from '../../app/run-or-log-error';
import { engine } from '../../diary/engine';
import { pf } from '../../app/pf';
import { runWhenTabBecomesLeader } from '../../diary/portfolios/switch-portfolio';
import { readClosedPortfolio } from '../../diary/registry/portfolio-files';
import { T } from '../../foundation/i18n';
import { emit } from '../../foundation/bus';
import { store } from '../../foundation/store';
import { apiui } from '../../linked/apiui';
import { listDefaultCurrencies } from '../../views/setup/local-currency';
import { portfolioSetup } from '../../views/setup/setup';
import { workspaceModule } from '../../workspace/term';
import { toast } from '../../foundation/ui/toasts';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';

/** The record with the open chart tabs, which refer to assets of the diary. */
const CHART_TABS_RECORD = 'qz-term';

function confirmWipe(): Promise<boolean> {
  const n = pf.count();
  const what =
    n > 1
      ? T('Все портфели ({n}), их история, операции и настройки будут удалены с этого устройства.', { n })
      : T('История, операции и настройки будут удалены с этого устройства.');
  const text = `${what} ${T('Рекомендуем сначала сохранить резервную копию.')}`;
  return askToConfirm(T('Удалить все данные?'), text, T('Удалить'), true);
}

/**
 * Replaces the open diary with an empty one that keeps the language and the light or dark mode, and opens the setup.
 * Returns whether the new diary was stored.
 */
function startNewDiary(): Promise<boolean> {
  const { theme = 'dark', lang = 'ru' } = engine.get()?.settings ?? {};
  const doc = engine.newDb();
  Object.assign(doc.settings, { theme, lang, curList: listDefaultCurrencies(lang) });
  engine.set(doc);
  app.forgetLive();
  store.clearAux(CHART_TABS_RECORD);
  runAllOrLogErrors('wipe', [
    () => workspaceModule.reset(),
    () => apiui.forgetUnused(),
    app.applySettings,
    app.renderShell,
    () => app.go('overview'),
    () => emit('portfolio:changed', pf.current()),
    // While the setup is open, the synchronisation doesn't ask whether to keep the account's data or the empty diary.
    () => portfolioSetup.needed() && portfolioSetup.open(),
  ]);
  return app.afterDataChange();
}

/**
 * Deletes all portfolios and stores a new diary. Returns false if any of this failed. Both happen without a pause in
 * between, so that no other code sees a partly deleted diary.
 */
async function wipeDevice(): Promise<boolean> {
  const ids = pf.list().map(({ id }) => id);
  // This comes first, so that the synchronisation doesn't upload the deletion as a change.
  cloud.begunAnew();
  // Otherwise alerts that the native host has recorded would be added to the new diary's history.
  alerts.pullNative();
  pf.wipeAll();
  const outcomes = await Promise.all([store.clear(), startNewDiary()]);
  return outcomes.every(Boolean) && !ids.some(readClosedPortfolio);
}

export async function confirmAndDeleteAllData(): Promise<void> {
  if (!(await confirmWipe())) return;
  await new Promise<void>(runWhenTabBecomesLeader);
  if (!store.leads() || !(await wipeDevice())) return toast(T('Не удалось удалить все данные'), 'err', 5000);
  toast(T('Данные удалены'));
}
