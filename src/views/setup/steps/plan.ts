/** The share that each category should have. */
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { realColor, swatch } from '../../../foundation/pictures/colors';
import { html, type Markup } from '../../../foundation/text/markup';
import { backAndOn, button, heading } from '../pieces';
import { label, type Row } from '../rows';
import { addsUp, evenShare, perCent, rest, stepped } from '../shares';
import type { Screen, Wizard } from '../wizard';
import { toast } from '../../../foundation/ui/toasts';
import { sum } from '../../../foundation/lists';

function line(wizard: Wizard, row: Row, place: number): Markup {
  const color = realColor(row.color);
  const name = label(row);
  const nudge = (action: string, sign: string, says: string): Markup =>
    html`<button type="button" class="icon-btn" data-do="${action}" data-of="${place}" aria-label="${says}">${icon(sign)}</button>`;
  return html`<div class="setup-share">${swatch(color)}<b class="ell">${name}</b>
    ${nudge('less', 'minus', '−5%')}${wizard.shareField(row).box({ label: name, unit: '%' })}${nudge('more', 'plus', '+5%')}
    <span class="setup-bar"><i style="width:${Math.min(100, row.plan * 100)}%;background:${color}"></i></span></div>`;
}

function setShares(wizard: Wizard, share: (row: Row, place: number) => number): void {
  for (const [place, row] of wizard.rows.entries()) row.plan = share(row, place);
  wizard.showShares();
}

function nudging(steps: number): (wizard: Wizard, of: string) => void {
  return (wizard, of) => setShares(wizard, ({ plan }, place) => (place === Number(of) ? stepped(plan, steps) : plan));
}

export const plan: Screen = {
  body: (
    wizard,
  ) => html`${heading(T('План распределения'), T('Какую долю портфеля держать в каждой категории. Приложение покажет отклонение и подскажет, что докупить. План можно оставить пустым и задать позже.'))}
    <div>${wizard.rows.map((row, place) => line(wizard, row, place))}</div>
    <p class="setup-sum ${addsUp(wizard.planned) ? 'good' : 'off'}"><b>${T('Итого')}</b><span class="fig">${perCent(wizard.planned)}%</span></p>
    <div class="setup-tools">${button('even', T('Поровну'), 'sm')}${button('rest', T('Остаток — в фонд'), 'sm')}${button('none', T('Без плана'), 'plain sm')}</div>`,
  foot: () => backAndOn(T('Далее')),
  presses: {
    less: nudging(-1),
    more: nudging(1),
    even: (wizard) => setShares(wizard, (_, place) => evenShare(place, wizard.rows.length)),
    rest(wizard) {
      const left = rest(sum(wizard.rows, (row) => (row.fund ? 0 : row.plan)));
      setShares(wizard, (row) => (row.fund ? Math.max(0, left) : row.plan));
      if (left < 0) toast(T('Доли без фонда уже больше 100%'), 'err');
    },
    none: (wizard) => setShares(wizard, () => 0),
  },
};
