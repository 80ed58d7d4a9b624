/** Every diary leaves this device, and a new one begins. The account and its copy aren't touched. */
import { cloud } from '../../account/cloud';
import { alerts } from '../../alerts/alerts';
import { app } from '../../app/app';
import { attemptAll } from '../../app/attempt';
import { engine } from '../../diary/engine';
import { pf } from '../../app/pf';
import { runWhenLeader } from '../../diary/portfolios/switch-portfolio';
import { readPortfolio } from '../../diary/registry/portfolio-files';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { apiui } from '../../linked/apiui';
import { setup } from '../../views/setup/setup';
import { term } from '../../workspace/term';
import { toast } from '../../foundation/ui/toasts';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';

/** The charts workspace's tabs name the diary's assets. */
const WORKSPACE = 'qz-term';

function agreed(): Promise<boolean> {
  const n = pf.count();
  const what =
    n > 1
      ? T('Все портфели ({n}), их история, операции и настройки будут удалены с этого устройства.', { n })
      : T('История, операции и настройки будут удалены с этого устройства.');
  const text = `${what} ${T('Рекомендуем сначала сохранить резервную копию.')}`;
  return askToConfirm(T('Удалить все данные?'), text, T('Удалить'), true);
}

/** Answers whether the new diary is written. */
function beginAnew(): Promise<boolean> {
  const { theme = 'dark', lang = 'ru' } = engine.get()?.settings ?? {};
  const doc = engine.newDb();
  Object.assign(doc.settings, { theme, lang });
  engine.set(doc);
  app.forgetLive();
  store.clearAux(WORKSPACE);
  attemptAll('wipe', [
    () => term.reset(),
    () => apiui.forgetUnused(),
    app.applySettings,
    app.renderShell,
    () => app.go('overview'),
    () => QZ.emit('portfolio:changed', pf.current()),
  ]);
  return app.afterDataChange();
}

/** Without a wait between the old diary and the new one: a browser writes both steps as one, and no tick sees half. */
async function wipeDevice(): Promise<boolean> {
  const ids = pf.list().map(({ id }) => id);
  // First: the copy must never take what follows for a change to pass on.
  cloud.begunAnew();
  // What the host's job has reported would come into the new diary's history.
  alerts.pullNative();
  pf.wipeAll();
  const outcomes = await Promise.all([store.clear(), beginAnew()]);
  return outcomes.every(Boolean) && !ids.some(readPortfolio);
}

export async function wipe(): Promise<void> {
  if (!(await agreed())) return;
  await new Promise<void>(runWhenLeader);
  if (!store.leads() || !(await wipeDevice())) return toast(T('Не удалось удалить все данные'), 'err', 5000);
  toast(T('Данные удалены'));
  if (setup.needed()) setup.open();
}
