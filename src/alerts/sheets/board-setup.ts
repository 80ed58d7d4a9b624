/**
 * The settings tab of the alerts board: the notification permission, continuous monitoring, and two rules that are
 * added with one click.
 */
import { settingRow, settingSwitch } from '../../app/kit/setting-rows';
import type { NumberField, NumberFields } from '../../forms/fields/number-field';
import { decimals } from '../../forms/fields/number-format';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { hasStorm, setMyMoves } from '../edits/presets';
import { permission } from '../firing/permission';
import { isAndroidApp, watchAvailable, watchOn } from '../host-job/watch';
import { expand, myMoves } from '../rules/my-moves';
import { action } from './board-lists';
import { numberField } from './rule-fields';
import { toast } from '../../foundation/ui/toasts';
import { toggle } from '../../foundation/ui/choices';

const LEAST = 0.1;
const MOST = 100;

function allow(): MarkupPart {
  const title = T('Разрешите уведомления, чтобы получать оповещения, когда приложение закрыто.');
  return permission() !== 'granted' && settingRow({ title }, action('allow', T('Разрешить'), 'sm primary'));
}

function watchNote(): string {
  if (!watchAvailable())
    return T('Постоянное слежение работает через сервер приложения — в этой сборке он не настроен.');
  if (watchOn())
    return T(
      'Приложение держит связь с сервером: цены криптовалют проверяются сразу, индексы и курс — раз в 5 минут. Отдельного уведомления о слежении нет — приходят только сами оповещения.',
    );
  const off = T(
    'Выключено, уведомления в шторке нет. Когда приложение закрыто, оповещения проверяются каждые несколько минут, а когда телефон спит — как разрешит Android (до 15 минут).',
  );
  // The server only checks the alerts of signed-in accounts.
  return QZ.server?.signedIn()
    ? `${off} ${T('Цены криптовалют сервер проверяет и сам — сработавшее не потеряется.')}`
    : off;
}

function watching(): MarkupPart {
  const title = T('Следить постоянно');
  return (
    isAndroidApp() &&
    settingRow({ title, note: watchNote() }, watchAvailable() && toggle(watchOn(), 'alert=watch', title))
  );
}

function storm(): MarkupPart {
  const note = T('Оповещение, когда портфель вырос или просел на 2% за час. Порог и окно можно поменять.');
  return (
    !hasStorm() && settingRow({ title: T('Рынок штормит'), note }, action('storm', T('Добавить'), 'sm primary', 'plus'))
  );
}

export class AlertSetupTab {
  private readonly hour: NumberField;
  private readonly day: NumberField;

  constructor(numbers: NumberFields) {
    this.hour = numbers.add(null, decimals(2));
    this.day = numbers.add(null, decimals(2));
  }

  markup(): Markup {
    const title = T('Резкие движения моих активов');
    const note = T('Уведомление, когда цена любого актива из портфеля резко меняется за 1 час или за 24 часа.');
    const moves = settingSwitch({ title, note }, Boolean(myMoves()?.enabled), 'alert=moves');
    return html`<div class="alert-setup">${allow()}${watching()}${moves}${this.thresholds()}${storm()}</div>`;
  }

  /** Saves a threshold when the user leaves its field. Returns whether the field was one of the thresholds. */
  changed(fieldId: string): boolean {
    const field = [this.hour, this.day].find((one) => one.id === fieldId);
    if (!field) return false;
    const value = field.value ?? NaN;
    field.set(null);
    if (!(value >= LEAST && value <= MOST)) toast(T('Порог — от 0,1 до 100%'), 'err');
    else
      setMyMoves(
        true,
        field === this.hour ? value : null,
        field === this.day ? value : null,
        T('Оповещение сохранено'),
      );
    return true;
  }

  private thresholds(): MarkupPart {
    const setting = myMoves();
    if (!setting?.enabled) return null;
    if (!this.hour.touched) this.hour.set(setting.h1 ?? null);
    if (!this.day.touched) this.day.set(setting.h24 ?? null);
    const fields = [
      numberField(this.hour, T('За 1 час'), { unit: '%' }),
      numberField(this.day, T('За 24 часа'), { unit: '%' }),
    ];
    const count = T('Сейчас: {n} активов · рост и падение', { n: new Set(expand().map(({ asset }) => asset)).size });
    return html`<div class="alert-moves" data-noenter><div class="two">${fields}</div><p class="hint alert-now">${count}</p></div>`;
  }
}
