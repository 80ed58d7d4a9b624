/**
 * The settings page for price updates, for their route (through the app server or directly), for the candles on the
 * device and for the Windows program.
 */
import { server } from '../../account/server';
import { app } from '../../app/app';
import {
  renderSettingContentRow,
  renderSettingCard,
  renderSettingColumns,
  renderSettingRow,
  renderSettingSwitch,
} from '../../app/kit/setting-rows';
import { readTrayAndAutostartSettings, describeTrayMode } from '../../app/kit/background-alerts';
import { state } from '../../app/state';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import type { Settings } from '../../diary/settings';
import { changeDeviceSettings, type DeviceChoices, getDeviceSettings } from '../../foundation/device-settings';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { native } from '../../foundation/native';
import { resetRouteCooldowns, route } from '../../foundation/network/route';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { formatTimeWithDayUnlessToday } from '../../market/datasets/texts';
import { ex } from '../../market/ex';
import { saveSettings, redrawSettingsPage, type SettingsPage } from '../frame/page';
import { joinWithMiddleDots } from '../texts';
import { candleCacheActions, renderStoredCandlesCard } from './candle-cache';
import { $, setText } from '../../foundation/ui/elements';
import { toggleSwitch, renderSegmentedControl, renderChoiceChips } from '../../foundation/ui/choices';
import { getErrorMessage } from '../../foundation/helpers';
import { formatPrice } from '../../foundation/text/numbers';

const INTERVALS = [3, 5, 10, 30];
const LAST_ROUTE_TEXTS = { server: 'сейчас через сервер', direct: 'сейчас напрямую' } as const;

function renderPollingCard({ pollSec }: Settings): Markup {
  const intervals = INTERVALS.map((n) => [n, T('{n} сек', { n })] as const);
  const often = T('Пока приложение открыто, сегодняшний день пересчитывается по живым ценам');
  const status = html`<span id="ping-res" aria-live="polite"></span>`;
  return renderSettingCard({}, [
    renderSettingRow(
      { key: 'poll', title: T('Частота обновления'), note: often },
      renderChoiceChips(intervals, pollSec, 'poll'),
    ),
    native.available &&
      renderSettingSwitch(
        { key: 'keepon', title: T('Не гасить экран'), note: T('Удобно, когда терминал открыт на подставке') },
        Boolean(getDeviceSettings(requireOpenDiary()).keepScreenOn),
        'keepon',
      ),
    renderSettingRow(
      { key: 'ping', title: T('Проверить соединение'), note: status },
      html`<button type="button" class="btn sm" data-s="ping">${icon('globe')}${T('Проверить')}</button>`,
    ),
  ]);
}

function renderRouteCard(): MarkupPart {
  if (!server.enabled()) return null;
  const ways = [
    ['auto', T('Авто')],
    ['server', T('Сервер')],
    ['direct', T('Напрямую')],
  ] as const;
  const note = joinWithMiddleDots(
    T('Авто — через сервер приложения, при сбое напрямую к бирже'),
    route.last && T(LAST_ROUTE_TEXTS[route.last]),
  );
  return renderSettingCard(
    {},
    renderSettingRow(
      { key: 'route', title: T('Маршрут котировок'), note },
      renderSegmentedControl(ways, route.mode(), 'nroute'),
    ),
  );
}

function renderDesktopCard(): MarkupPart {
  if (!native.desktop) return null;
  const { tray, autostart } = readTrayAndAutostartSettings();
  const keys = T('Esc закрывает окно или возвращает назад, F11 — во весь экран, Ctrl + / Ctrl − — масштаб.');
  const hidden = T('Приложение стартует свёрнутым в трей');
  return renderSettingCard({ title: 'Windows' }, [
    renderSettingSwitch({ key: 'tray', title: T('Закрывать в трей'), note: describeTrayMode() }, tray, 'dtray'),
    renderSettingSwitch({ key: 'auto', title: T('Запускать вместе с Windows'), note: hidden }, autostart, 'dauto'),
    renderSettingContentRow(html`<p class="hint">${keys}</p>`),
  ]);
}

/** Changes a setting that the Windows program stores itself. The program may refuse the change. */
function toggleDesktopSetting(name: string, toggle: HTMLElement): void {
  if (native.sync('desktopSet', name, !toggle.classList.contains('on'))) toggleSwitch(toggle);
  redrawSettingsPage();
}

function saveDeviceSettings(choices: DeviceChoices): void {
  changeDeviceSettings(requireOpenDiary(), choices);
  saveSettings({});
}

/** The shown state of the connection, or null once the user has checked it. The result of this check stays. */
let shownConnection: string | null = null;

/**
 * Shows whether there is a connection, and when the last quotes arrived. Only a change of the connection changes the
 * text, because a screen reader would otherwise read out the time of each update. The text names the time of the quotes
 * and not their age, because the age would soon be wrong.
 */
function showConnection(host: HTMLElement): void {
  const [connection, lastUpdate] = app.statusText();
  if (shownConnection === null || connection === shownConnection) return;
  shownConnection = connection;
  const { lastOk } = state;
  const quotes = lastOk ? `${T('Котировки')} ${formatTimeWithDayUnlessToday(lastOk)}` : lastUpdate;
  setText($('#ping-res', host), `${connection} · ${quotes}`);
}

async function ping(): Promise<void> {
  shownConnection = null;
  const line = $('#ping-res');
  const began = performance.now();
  setText(line, T('Проверка…'));
  try {
    const p = formatPrice(await ex.price('BTCUSDT'));
    setText(line, T('Котировки доступны · {ms} мс · BTC {p} $', { ms: Math.round(performance.now() - began), p }));
  } catch (error) {
    setText(line, T('Ошибка: {e}', { e: getErrorMessage(error) }));
  }
}

export const quotesSettingsPage: SettingsPage = {
  renderMarkup: (settings) =>
    renderSettingColumns(
      [renderPollingCard(settings), renderRouteCard()],
      [renderStoredCandlesCard(), renderDesktopCard()],
    ),
  onOpened(host) {
    shownConnection = '';
    showConnection(host);
  },
  onPricesChanged: showConnection,
  clickHandlers: {
    poll(seconds) {
      saveSettings({ pollSec: Number(seconds) });
      void app.tick(true);
    },
    dtray: (_, toggle) => toggleDesktopSetting('closeToTray', toggle),
    dauto: (_, toggle) => toggleDesktopSetting('autostart', toggle),
    keepon() {
      saveDeviceSettings({ keepScreenOn: !getDeviceSettings(requireOpenDiary()).keepScreenOn });
      app.applySettings();
    },
    nroute(netRoute) {
      resetRouteCooldowns();
      server.resetHealth();
      saveDeviceSettings({ netRoute });
    },
  },
  actions: { ping, ...candleCacheActions },
  redrawEvents: ['candles', 'candles:progress'],
};
