/** The markup of the user interface components that the developers' page /kit.html shows, in their different states. */
import { state } from '../app/state';
import { vc } from '../app/vc';
import { icon } from '../foundation/icons';
import { ICON_PATHS } from '../foundation/pictures/icon-paths';
import { html, type Markup, type MarkupPart } from '../foundation/text/markup';
import {
  renderChoiceChips,
  renderLanguageButton,
  renderDropdownButton,
  renderSegmentedControl,
  renderSwitchRow,
} from '../foundation/ui/choices';

const PERIODS = [
  ['d', 'День'],
  ['w', 'Неделя'],
  ['m', 'Месяц'],
  ['y', 'Год'],
  ['a', 'Всё'],
] as const;

function renderCard(title: string, ...content: MarkupPart[]): Markup {
  return html`<section class="card"><div class="card-head"><h2 class="title">${title}</h2></div>${content}</section>`;
}

function renderRow(...content: MarkupPart[]): Markup {
  return html`<div class="k-row">${content}</div>`;
}

function renderButton(text: string, cls = '', name = '', attributes?: Markup): Markup {
  return html`<button class="btn ${cls}" ${attributes}>${name && icon(name)}${text}</button>`;
}

function renderField(label: string, control: MarkupPart, extra?: MarkupPart): Markup {
  return html`<div class="field"><span class="field-l">${label}${extra}</span>${control}</div>`;
}

function renderInput(value: string, cls = '', more?: MarkupPart): Markup {
  return html`<div class="in ${cls}"><input class="num" inputmode="decimal" value="${value}" aria-label="${value}">${more}</div>`;
}

const buttons = renderCard(
  'Кнопки',
  renderRow(
    renderButton('Сохранить', 'primary', 'check'),
    renderButton('Отмена'),
    renderButton('Удалить', 'danger', 'trash'),
    renderButton('Восстановить копию', 'plain'),
  ),
  renderRow(
    renderButton('Обновить', 'sm', 'refresh'),
    html`<button class="link">Все операции${icon('chevR')}</button>`,
    html`<button class="icon-btn" aria-label="Уведомления">${icon('bell')}</button>`,
    html`<button class="icon-btn" aria-pressed="true" aria-label="Сделки">${icon('layers')}</button>`,
    html`<button class="mini">Рынок</button>`,
    renderButton('Добавить', 'primary sm', '', html`disabled`),
  ),
);

const renderSetting = (title: string, text: string, on: boolean): Markup => renderSwitchRow(on, 'flip', title, text);

const choices = renderCard(
  'Выбор',
  renderRow(
    renderSegmentedControl(PERIODS, 'm', 'choose'),
    renderDropdownButton('period', 'w', PERIODS),
    renderLanguageButton('ru', 'lang'),
  ),
  renderChoiceChips(
    [
      ['v', 'Стоимость'],
      ['dp', 'Изм. за день, %'],
      ['da', 'Изм. в $'],
      ['gp', 'С покупки, %'],
      ['g', 'С покупки в $'],
    ],
    'v',
    'choose',
  ),
  renderSetting('Учитывать в доходности', 'Разница войдёт в доход или убыток дня и в среднюю цену покупки.', true),
  renderSetting('Анимация фона', 'Останавливается, когда окно не видно.', false),
);

const renderConnectionState = (state: string, text: string): Markup =>
  html`<span class="k-net"><i class="dot net-${state}"></i>${text}</span>`;

const marks = renderCard(
  'Метки и знаки',
  renderRow(
    html`<span class="badge">нет котировки</span><span class="badge">${icon('lock')}120</span><span class="badge warn">в истории Excel</span>`,
    html`<span class="badge cnt">9+</span><span class="auto-m">авто</span>`,
    vc.pctPill(0.0123),
    vc.pctPill(-0.005),
    vc.pctPill(0),
    vc.moneyPill(1204.18),
  ),
  renderRow(
    renderConnectionState('on', 'Сервер на связи'),
    renderConnectionState('part', 'Сервер не отвечает'),
    renderConnectionState('off', 'Нет подключения'),
    renderConnectionState('wait', 'Подключение…'),
  ),
);

function renderStaticSheet(title: string, body: Markup, foot: Markup): Markup {
  return html`<section class="sheet show k-in" aria-label="${title}"><header class="sheet-head"><h2 class="title">${title}</h2>
    <button class="icon-btn" aria-label="Закрыть">${icon('close')}</button></header>
    <div class="sheet-body">${body}</div><footer class="sheet-foot">${foot}</footer></section>`;
}

const sheets = [
  renderStaticSheet(
    'Удалить операцию?',
    html`<p class="sub">Покупка 4,2 SOL от 26 дек исчезнет из дневника. В «Валютный фонд» вернётся 787,95 $.</p>`,
    html`${renderButton('Отмена')}${renderButton('Удалить', 'danger')}`,
  ),
  renderStaticSheet(
    'Новая категория',
    renderField('Название', html`<div class="in"><input value="Недвижимость" aria-label="Название"></div>`),
    html`${renderButton('Отмена')}${renderButton('OK', 'primary')}`,
  ),
];

const empty = renderCard(
  'Пока пусто',
  html`<div class="empty"><p>Новых операций пока нет. Покупки, продажи и пополнения из вкладки «Операции» появятся здесь.</p>
  ${renderButton('Добавить операцию', 'sm', 'plus')}</div>`,
);

const renderSelect = (value: string): Markup =>
  html`<div class="in"><select aria-label="${value}"><option>${value}</option><option>Золото</option><option>Акции</option></select>${icon('chevD')}</div>`;

const fields = renderCard(
  'Поля',
  html`<div class="form">
  <div class="two">${renderField('Категория', renderSelect('Криптовалюта'))}${renderField('Количество', renderInput('0,5284', '', html`<span class="unit">BTC</span>`), html`<button class="mini">Всё</button>`)}</div>
  <div class="two">${renderField('Зачислить', renderInput('49 785,00', 'auto'), html`<span class="auto-m">авто</span>`)}
    ${renderField('Цена, $', html`${renderInput('0', 'bad')}<p class="err">${icon('info')}Укажите цену</p>`)}</div>
  <div class="two">${renderField('Дата', html`<div class="in"><input type="date" value="2026-12-26" aria-label="Дата">${icon('calendar')}</div>`)}
    ${renderField('Время', html`<div class="in"><input type="time" value="21:47" aria-label="Время"></div>`, html`<button class="mini">сейчас</button>`)}</div>
  ${renderField('Заметка', html`<div class="in area"><textarea placeholder="Что произошло…" aria-label="Заметка"></textarea></div>`)}
  <p class="warnbox">${icon('info')}Недостаточно активов: нужно 0,75 BTC, а есть 0,5284 BTC в «Криптовалюта».</p></div>`,
);

const answers = renderCard(
  'Ответы',
  html`<div class="k-st">
  <div class="toast ok">${icon('check')}<span>Операция добавлена — портфель пересчитан</span></div>
  <div class="toast err">${icon('info')}<span>Нет котировки для этого актива</span></div>
  <div class="toast alert"><span>BTC выше 95 000,00 $</span></div>
  <div class="toast"><span>Рынок онлайн · Котировки 21:47:05</span></div></div>`,
);

const renderBar = (day: string, value: string, sign: string, height: number): Markup =>
  html`<i class="${sign}" style="height:${height}%" data-bartip="${day}" data-barval="${value}" data-barsign="${sign}"></i>`;

const bars = [
  renderBar('22 дек', '+1 204,18 $', 'pos', 90),
  renderBar('23 дек', '−318,40 $', 'neg', 30),
  renderBar('24 дек', '+640,02 $', 'pos', 55),
  renderBar('25 дек', '+88,10 $', 'pos', 12),
];

const live = renderCard(
  'Живые части',
  renderRow(
    renderButton('Окно', 'sm', '', html`data-do="sheet"`),
    renderButton('Вопрос', 'sm', '', html`data-do="confirm"`),
    renderButton('Сообщение', 'sm', '', html`data-do="alert"`),
    renderButton('Строка', 'sm', '', html`data-do="prompt"`),
    renderButton('Живое окно', 'sm', '', html`data-do="live"`),
    renderButton('Загрузка', 'sm', '', html`data-do="loading"`),
  ),
  renderRow(
    renderButton('Готово', 'sm', 'check', html`data-do="ok"`),
    renderButton('Ошибка', 'sm', 'info', html`data-do="err"`),
    renderButton('Сигнал', 'sm', 'bell', html`data-do="fired"`),
  ),
  html`<div class="bars" style="height:60px;margin-top:16px">${bars}</div>`,
);

const skeleton = html`<div><i class="skeleton c"></i><span><i class="skeleton a"></i><i class="skeleton b"></i></span><i class="skeleton v"></i></div>`;
const waiting = renderCard(
  'Ожидание',
  renderRow(html`<i class="spinner"></i><span class="sub">Загрузка…</span>`),
  html`<div class="k-sk">${[skeleton, skeleton]}</div>`,
);

const icons = renderCard(
  'Значки',
  html`<div class="k-icons">${[...ICON_PATHS.keys()].map((name) => html`<span>${icon(name)}${name}</span>`)}</div>`,
);

function renderAssets(): Markup | null {
  const { live } = state;
  if (!live) return null;
  const rows = vc.assetRowsSorted(live, vc.rowsOfDay(live));
  return html`<section class="card" id="k-assets"><div class="card-head"><h2 class="title">Активы</h2></div>${vc.sortBar(vc.currentSort())}
    ${vc.assetsBlock(rows, live, null, null, vc.assetTotals(rows, live))}</section>`;
}

function renderJournal(): Markup {
  return renderCard(
    'Операции',
    html`<div class="rows">${vc.recentOps(16).map((record) => vc.opRow(record, true))}</div>`,
    vc.pagerHtml(3, 12, 236, 20),
  );
}

const rings = html`${renderCard('Структура', html`<div id="k-ring"></div>`)}${renderCard('Структура с суммами', html`<div id="k-ring-tall"></div>`)}`;

export function renderUiComponents(): Markup {
  return html`<div class="k-grid">
    <div class="win k-full">${renderAssets()}</div>
    <div class="k-col"><div class="win">${renderJournal()}</div></div><div class="k-col"><div class="win">${rings}</div></div>
    <div class="k-col"><div class="win">${buttons}${choices}${marks}</div>${sheets}<div class="win">${empty}</div></div>
    <div class="k-col"><div class="win">${live}${fields}${answers}${waiting}</div></div>
    <div class="win k-full">${icons}</div></div>`;
}
