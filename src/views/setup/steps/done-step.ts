/** The last step, which sums up the setup and gives tips on using the app. */
import { app } from '../../../app/app';
import { renderSettingRow, renderSettingIcon } from '../../../app/kit/setting-rows';
import { engine } from '../../../diary/engine';
import { requireOpenDiary } from '../../../diary/opening/open-diary';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup } from '../../../foundation/text/markup';
import { renderSetupStepButton } from '../step-markup';
import type { SetupStep } from '../setup-wizard';

function describeSetup(): string {
  const { categories } = requireOpenDiary();
  const a = engine.activeAssets().length;
  if (!app.categoriesOn()) return T('Активов: {a}', { a });
  return T('Категорий: {c} · с планом: {p} · активов: {a}', {
    c: categories.length,
    p: categories.filter(({ plan }) => plan > 0).length,
    a,
  });
}

function renderTip(iconName: string, text: string): Markup {
  return renderSettingRow({ lead: renderSettingIcon(iconName, true), title: text });
}

export const doneStep: SetupStep = {
  getIntro: () => [T('Всё готово'), describeSetup()],
  renderBody: () =>
    html`<div class="setup-tips">${[
      renderTip('plus', T('Новые покупки, продажи и пополнения — во вкладке «Операции» или по нажатию на актив.')),
      renderTip(
        'layers',
        app.categoriesOn()
          ? T('Категории, их состав и план — во вкладке «Портфель» (карандаш у категории, «Изменить план»).')
          : T('Категории и вкладку «Портфель» можно включить в Настройках.'),
      ),
      renderTip('bell', T('Оповещения о ценах и резких движениях — в меню: «Уведомления».')),
      renderTip(
        'palette',
        T(
          'Тема, язык и валюта — в Настройках. Резервная копия — в меню, «Экспорт и импорт»: сохраните её, чтобы не потерять данные.',
        ),
      ),
    ]}</div>`,
  renderFooter: () => renderSetupStepButton('finish', html`${icon('check')}${T('Открыть портфель')}`, 'primary'),
  handlers: { finish: ({ frame }) => frame.close() },
};
