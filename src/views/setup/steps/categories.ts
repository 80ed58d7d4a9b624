/** The parts of the portfolio: from a template, one's own, or none. */
import { app } from '../../../app/app';
import { engine } from '../../../diary/engine';
import { openDoc } from '../../../diary/opening/open';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { realColor } from '../../../foundation/pictures/colors';
import { html, type Markup, type Part } from '../../../foundation/text/markup';
import { backAndOn, button, heading } from '../pieces';
import { emptyRow, nextColor, type Row, rowsFromTemplate } from '../rows';
import { type Template, TEMPLATES } from '../templates';
import type { Screen, Wizard } from '../wizard';
import { $ } from '../../../foundation/ui/elements';
import { toast } from '../../../foundation/ui/toasts';

function option(action: string, of: string, on: boolean, title: string, text: string, more?: Part): Markup {
  return html`<button type="button" class="setup-option" data-do="${action}" data-of="${of}" aria-pressed="${String(on)}"><b>${title}</b><small>${text}</small>${more}</button>`;
}

/** Its shares as one bar. */
function mix(template: Template): Markup {
  const parts = rowsFromTemplate(openDoc(), template).map(
    ({ plan, color }) => html`<i style="flex:${plan || 1};background:${realColor(color)}"></i>`,
  );
  return html`<span class="setup-mix">${parts}</span>`;
}

function line({ color, fund }: Row, place: number): Markup {
  const remove = html`<button type="button" class="icon-btn" data-do="remove" data-of="${place}" aria-label="${T('Удалить')}">${icon('trash')}</button>`;
  return html`<div class="setup-cat"><button type="button" class="setup-color" style="--c:${realColor(color)}" data-do="color" data-of="${place}" aria-label="${T('Цвет')}"></button>
    <div class="in"><input data-row="${place}" maxlength="40" autocomplete="off" placeholder="${T('Название')}" aria-label="${T('Название')}">${fund && html`<span class="badge">${T('для покупок')}</span>`}</div>${!fund && remove}</div>`;
}

function withCategories({ rows, template }: Wizard): Markup {
  const templates = TEMPLATES.map((one) =>
    option('template', one.id, one.id === template, T(one.name), T(one.desc), mix(one)),
  );
  return html`<p class="setup-text">${T('Разделите портфель на части — так проще держать план. Начните с шаблона или создайте свои. Валютный фонд — деньги для покупок, он есть всегда.')}</p>
    <div class="setup-options">${templates}</div><div class="setup-cats">${rows.map(line)}</div>
    ${button('add', html`${icon('plus')}${T('Добавить категорию')}`, 'sm')}`;
}

export const categories: Screen = {
  body(wizard) {
    const on = app.categoriesOn();
    const plain = T(
      'Все активы — одним списком, без плана распределения. Включить категории можно в любой момент: «Настройки» → «Портфель».',
    );
    return html`${heading(T('Категории портфеля'))}<div class="setup-options">
      ${option('use', 'on', on, T('С категориями и планом'), T('Части портфеля, доли по плану, вкладка «Портфель»'))}
      ${option('use', 'off', !on, T('Просто список активов'), T('Без категорий: вкладка «Портфель» будет скрыта'))}</div>
      ${on ? withCategories(wizard) : html`<p class="setup-text">${plain}</p>`}`;
  },
  foot: () => backAndOn(T('Далее')),
  presses: {
    use: (_, choice) => app.setCategories(choice === 'on', true),
    template(wizard, id) {
      const template = TEMPLATES.find((one) => one.id === id);
      if ([...wizard.occupied].some((name) => name !== engine.fundName()))
        toast(T('Активы уже разложены по категориям — правьте список ниже'), 'err');
      else if (template) Object.assign(wizard, { template: id, rows: rowsFromTemplate(openDoc(), template) });
    },
    color({ rows }, place) {
      const row = rows[Number(place)];
      if (row) row.color = nextColor(row.color);
    },
    remove(wizard, place) {
      const stored = wizard.rows[Number(place)]?.orig;
      if (stored && wizard.occupied.has(stored)) toast(T('В категории есть активы'), 'err');
      else Object.assign(wizard, { template: null, rows: wizard.rows.toSpliced(Number(place), 1) });
    },
    add(wizard) {
      const place = Math.max(0, wizard.rows.length - 1);
      wizard.rows.splice(place, 0, emptyRow(wizard.rows));
      wizard.template = null;
      wizard.frame.draw();
      $(`.setup [data-row="${place}"]`)?.focus();
    },
  },
};
