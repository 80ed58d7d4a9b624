/**
 * A page for developers that shows the shared user interface components, at /kit.html. Parameters choose the theme, the
 * language, the currency and the number of assets (?skin=winter&theme=light&lang=en&cur=RUB&assets=20). The page isn't
 * part of the built app.
 */
import '../charts/charts';
import '../lang';
import { SKINS } from '../app/appearance/skins';
import { state } from '../app/state';
import { vc } from '../app/vc';
import { i18n } from '../foundation/i18n';
import { logos } from '../foundation/logos';
import { html, setInnerHtml } from '../foundation/text/markup';
import { renderUiComponents } from './ui-components';
import { openSampleDiary } from './sample-diary';
import { toggleSwitch, renderSegmentedControl, renderChoiceChips } from '../foundation/ui/choices';
import { toast } from '../foundation/ui/toasts';
import { openLanguageMenu } from '../foundation/ui/menus/language-menu';
import { openDropdownMenu } from '../foundation/ui/menus/menus';
import { setLoadingOverlay } from '../foundation/ui/loading-overlay';
import { askText, showMessageDialog, askToConfirm } from '../foundation/ui/sheets/dialogs';
import { openSheet } from '../foundation/ui/sheets/sheets';
import { $ } from '../foundation/ui/elements';
import { fitMarkedTexts } from '../foundation/ui/fit-text';
import '../foundation/ui/pieces/shared-styles';
// Styles of components that are normally loaded by the app's frame, its forms and the overview.
import '../app/frame/shell.css';
import '../forms/forms.css';
import '../views/overview/overview.css';

const THEMES = [
  ['dark', 'Тёмная', 'moon'],
  ['light', 'Светлая', 'sun'],
] as const;

const root = document.documentElement;
const view = document.getElementById('view');

function draw(): void {
  const { skin, theme } = root.dataset;
  if (!view) return;
  setInnerHtml(
    view,
    html`<header class="k-head"><h1 class="title">Набор деталей</h1>
    ${renderChoiceChips(
      SKINS.map(({ id, name }) => [id, name]),
      skin,
      'to-skin',
    )}${renderSegmentedControl(THEMES, theme, 'to-theme')}</header>${renderUiComponents()}`,
  );
  fitMarkedTexts(view);
  const assets = $('#k-assets');
  if (assets) vc.bindSort(assets, draw);
  vc.centerSort(assets);
  drawRing('#k-ring', { size: 150, thick: 20 });
  drawRing('#k-ring-tall', { size: 210, thick: 26, stack: true, money: true });
}

function drawRing(host: string, options: Parameters<typeof vc.StructDonut>[1]): void {
  const element = $(host);
  if (element && state.live) vc.StructDonut(element, options).update(state.live);
}

const ACTIONS: Record<string, () => unknown> = {
  sheet: () =>
    openSheet({
      title: 'Новая категория',
      body: html`<label class="field"><span class="field-l">Название</span><span class="in"><input></span></label>`,
      headActions: [
        {
          icon: 'info',
          label: 'Что это?',
          onClick: () => showMessageDialog('Категория', 'Группа активов со своей долей в плане.\nУ каждой свой цвет.'),
        },
      ],
      buttons: [
        { text: 'Отмена', onClick: (sheet) => sheet.close() },
        { text: 'Сохранить', cls: 'primary', icon: 'check', onClick: () => toast('Укажите название', 'err') },
      ],
    }),
  live: () =>
    openSheet({
      title: 'Живое окно',
      body: html`<p class="sub">Фон за ним не темнеет.</p>`,
      live: true,
      cls: 'sheet-center',
    }),
  confirm: async () =>
    toast(String(await askToConfirm('Удалить операцию?', 'Покупка 4,2 SOL исчезнет из дневника.', 'Удалить', true))),
  alert: () => showMessageDialog('Готово', 'Первая строка.\nВторая строка.'),
  prompt: async () => toast(String(await askText('Имя портфеля', 'Название', 'Основной'))),
  ok: () => toast('Операция добавлена — портфель пересчитан', 'ok'),
  err: () => toast('Нет котировки для этого актива', 'err'),
  fired: () => toast('BTC выше 95 000,00 $', 'alert'),
  loading: () => {
    setLoadingOverlay(true);
    setTimeout(() => setLoadingOverlay(false), 1500);
  },
};

function selectOption(button: HTMLElement): void {
  for (const other of button.parentElement?.children ?? []) {
    other.classList.toggle('active', other === button);
    other.setAttribute('aria-pressed', String(other === button));
  }
}

document.addEventListener('click', ({ target }) => {
  const button = target instanceof Element ? target.closest<HTMLElement>('button') : null;
  if (!button) return;
  const { toSkin, toTheme, do: action, uipick, value, langpick } = button.dataset;
  if (toSkin ?? toTheme) {
    Object.assign(root.dataset, toSkin ? { skin: toSkin } : { theme: toTheme });
    draw();
  } else if (action) ACTIONS[action]?.();
  else if (uipick)
    openDropdownMenu(
      button,
      [
        ['d', 'День'],
        ['w', 'Неделя'],
        ['m', 'Месяц'],
        ['y', 'Год'],
      ],
      value,
      (chosen) => toast(chosen),
    );
  else if (langpick) openLanguageMenu(button, 'ru', (code) => toast(code));
  else if (button.matches('.toggle')) toggleSwitch(button);
  else if (button.matches('[data-choose]')) selectOption(button);
});

document.addEventListener(
  'error',
  ({ target }) => {
    if (target instanceof HTMLImageElement && target.dataset['err'] === 'logo') logos.err(target);
  },
  true,
);

const asked = new URLSearchParams(location.search);
for (const name of ['skin', 'theme'] as const) root.dataset[name] = asked.get(name) ?? root.dataset[name];
i18n.set(asked.get('lang') ?? 'ru');
openSampleDiary(Number(asked.get('assets') ?? 12), asked.get('cur') ?? 'USD');
draw();
