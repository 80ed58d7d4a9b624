/** The step in which the user chooses a theme, a language and a currency. */
import { app } from '../../../app/app';
import { renderSettingRow } from '../../../app/kit/setting-rows';
import type { Skin } from '../../../app/appearance/skins';
import { engine } from '../../../diary/engine';
import { requireOpenDiary } from '../../../diary/opening/open-diary';
import { i18n, T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { changeLanguageAndCurrencies, getPreferredNationalCurrency } from '../local-currency';
import { renderSetupStepButton, renderSetupStepHeading } from '../step-markup';
import type { SetupStep } from '../setup-wizard';
import { openLanguageMenu } from '../../../foundation/ui/menus/language-menu';
import { renderLanguageButton, renderSegmentedControl } from '../../../foundation/ui/choices';
import { getCurrencySign } from '../../../foundation/text/money';

/**
 * Renders a theme's button with a preview: the theme's thumbnail or, if it has none, its colors and background picture.
 */
function renderThemeButton({ id, name, thumb }: Skin): Markup {
  return html`<button type="button" data-do="skin" data-of="${id}" aria-pressed="${String(id === app.skin().id)}">
    <span class="setup-thumb" data-skin="${id}" data-theme="${app.effectiveTheme()}">${thumb()}</span><span class="ell">${T(name)}</span></button>`;
}

function renderCurrencyButtons(): Markup {
  const currencySymbols = ['USD', getPreferredNationalCurrency(), 'BTC'].map(
    (code) => [code, getCurrencySign(code)] as const,
  );
  return html`<div class="setup-currencies" data-do="currency">${renderSegmentedControl(currencySymbols, app.displayCur(), 'of')}</div>`;
}

export const appearanceStep: SetupStep = {
  renderBody:
    () => html`${renderSetupStepHeading(T('Оформление'))}<div class="setup-skins" role="group">${app.skinsShown().map(renderThemeButton)}</div>
    <div>${renderSettingRow({ title: T('Язык') }, html`<div data-do="language">${renderLanguageButton(i18n.lang, 'lang')}</div>`)}${renderSettingRow({ title: T('Валюта') }, renderCurrencyButtons())}</div>`,
  renderFooter: () =>
    html`${renderSetupStepButton('next', html`${T('Начать с нуля')}${icon('arrowR')}`, 'primary')}${renderSetupStepButton('restore', html`${icon('cloud')}${T('Есть резервная копия')}`, 'plain sm')}`,
  handlers: {
    skin: (_, id) => id !== app.chosenSkin().id && app.setSkin(id),
    language({ frame }, _, anchor) {
      openLanguageMenu(anchor, i18n.lang, (code) => {
        changeLanguageAndCurrencies(code);
        frame.draw();
      });
    },
    currency(_, code) {
      const { settings } = requireOpenDiary();
      if (!settings.curList.includes(code)) {
        settings.curList = [...new Set(['USD', code, 'BTC'])];
        engine.rebuild();
      }
      settings.displayCur = code;
      app.save();
    },
  },
};
