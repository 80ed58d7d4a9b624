/** The first step, in which the user signs in or imports a backup. */
import { renderSettingIcon } from '../../../app/kit/setting-rows';
import { engine } from '../../../diary/engine';
import { i18n, T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { QZ } from '../../../foundation/qz';
import { html, type Markup } from '../../../foundation/text/markup';
import { changeLanguageAndCurrencies } from '../local-currency';
import { renderSetupStepButton, renderSetupStepHeading, renderBackButton } from '../step-markup';
import type { SetupStep, SetupWizard } from '../setup-wizard';
import { renderLanguageGrid } from '../../../foundation/ui/choices';

/** Whether the diary has days or assets, for example from a restored backup or from the account's cloud copy. */
export function hasDiaryData(): boolean {
  const doc = engine.get();
  return Boolean(doc && (doc.days.length > 0 || doc.assets.length > 0));
}

async function checkServerHealth(wizard: SetupWizard): Promise<void> {
  const isReachable = await QZ.server?.ping(true);
  if (typeof isReachable !== 'boolean' || (wizard.step !== 'start' && wizard.step !== 'import')) return;
  wizard.isServerUnreachable = !isReachable;
  wizard.frame.draw();
}

async function loadSignInProviders(wizard: SetupWizard): Promise<void> {
  if (QZ.server?.oauthProviders()) return;
  await QZ.server?.features();
  if (wizard.step === 'start') wizard.frame.draw();
}

/**
 * Checks whether the server is reachable, so that the step can show a warning if it isn't. Also loads the services with
 * which the user can sign in.
 */
export function checkServerForStartStep(wizard: SetupWizard): void {
  void Promise.allSettled([checkServerHealth(wizard), loadSignInProviders(wizard)]);
}

function continueAfterSignIn(wizard: SetupWizard): void {
  if (wizard.isClosed) return;
  if (hasDiaryData()) wizard.frame.close();
  else if (wizard.isBeforeFirstStep) wizard.goTo('hello');
}

function renderOption(action: string, iconName: string, title: string, text: string): Markup {
  return html`<button type="button" class="setup-option setup-way" data-do="${action}">${renderSettingIcon(iconName, true)}
    <span class="stretch"><b>${title}</b><small>${text}</small></span>${icon('chevR')}</button>`;
}

function describeAccount(): string {
  const providers = QZ.server?.oauthProviders();
  const names = (QZ.forms?.OAUTH ?? []).filter(([id]) => providers?.[id]).map(([, name]) => T(name));
  const storageText = T('Данные хранятся в аккаунте зашифрованными и возвращаются на любом устройстве.');
  return names.length > 0 ? `${storageText} ${T('Быстрый вход: {l}.', { l: names.join(', ') })}` : storageText;
}

function renderOfflineNote(): Markup {
  return html`<div class="warnbox">${icon('info')}<div><p>${T('Сервер Jovimar сейчас не отвечает — войти или создать аккаунт не получится. Дневник работает и без него.')}</p>
    ${renderSetupStepButton('next', T('Начать без аккаунта'), 'sm')}</div></div>`;
}

export const startStep: SetupStep = {
  renderBody: ({ isServerUnreachable: offline }) => [
    renderSetupStepHeading(T('С чего начнём')),
    renderOption('account', 'user', T('Войти или создать аккаунт'), describeAccount()),
    renderOption(
      'import',
      'download',
      T('Импорт данных'),
      T('Резервная копия Jovimar — дневник откроется с вашими данными.'),
    ),
    offline && renderOfflineNote(),
    html`<div class="field" data-do="language"><span class="field-l">${T('Язык')}</span>${renderLanguageGrid(i18n.lang, 'of')}</div>`,
  ],
  handlers: {
    account(wizard) {
      QZ.forms?.authSheet?.({ mode: 'login', done: () => continueAfterSignIn(wizard) });
      checkServerForStartStep(wizard);
    },
    import: (wizard) => wizard.goTo('import'),
    language: (_, code) => changeLanguageAndCurrencies(code),
  },
};

export const importStep: SetupStep = {
  renderBody: () => [
    renderSetupStepHeading(
      T('Импорт данных'),
      T('Выберите, откуда взять данные. После импорта дневник откроется сразу — с портфелем, операциями и историей.'),
    ),
    renderOption(
      'restore',
      'cloud',
      T('Резервная копия Jovimar'),
      T('Файл, сохранённый в «Экспорт и импорт» на телефоне или компьютере.'),
    ),
  ],
  renderFooter: renderBackButton,
};
