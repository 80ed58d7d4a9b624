/** The settings page with the version, updates, release notes, support and the deletion of all data. */
import { listOutboxMessages } from '../../account/outbox/outbox';
import { openSupportForm } from '../../account/outbox/support-form';
import { server } from '../../account/server';
import { app } from '../../app/app';
import {
  renderSettingContentRow,
  renderSettingCard,
  renderSettingColumns,
  renderClickableSettingRow,
  renderSettingIcon,
} from '../../app/kit/setting-rows';
import type { HostInfo } from '../../app/state';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import type { SettingsPage } from '../frame/page';
import { joinWithMiddleDots } from '../texts';
import { getLatestReleaseNote } from '../release-notes/notes';
import { openFullReleaseNotes } from '../release-notes/notes-sheets';
import { getAvailableUpdate } from '../update/check-for-update';
import { renderAppLogoAndName } from '../app-header';
import { openUpdateSheet } from '../update/update-sheet';
import { confirmAndDeleteAllData } from './wipe';

/**
 * The build number of the first Windows 11. Windows 11 reports the same version as Windows 10, so only the build number
 * tells them apart.
 */
const FIRST_BUILD_OF_11 = 22_000;

/**
 * Builds the platform text for the version line. `release` defaults to an empty string so that it
 * can be split and inserted even when the host doesn't report it.
 */
export function describePlatform({ platform, release = '', arch, desktop }: HostInfo): string {
  // The trim removes the space left behind when there is no release.
  if (platform === 'android') return `Android ${release}`.trim();
  // The build is the third part of the release: '10.0.22000' gives 22000 and so Windows 11,
  // '10.0.19045' gives Windows 10. For '10' the third part is undefined, which becomes NaN, and
  // any comparison with NaN is false, so the result is Windows 10.
  if (platform === 'windows')
    return joinWithMiddleDots(Number(release.split('.')[2]) >= FIRST_BUILD_OF_11 ? 'Windows 11' : 'Windows 10', arch);
  // Other desktop hosts show their platform code, or 'Desktop' if they have none. Without the
  // `desktop` flag the result is 'Web', whatever the platform code says.
  return desktop ? platform || 'Desktop' : 'Web';
}

/**
 * The key serves both as the row's key and as `data-s`, and it must match a name in the page's
 * `actions`, as 'update', 'whatsnew' and 'support' do.
 */
function renderLink(key: string, sign: Markup, title: string, note: string): Markup {
  return renderClickableSettingRow({ key, lead: sign, title, note }, html`data-s="${key}"`);
}

/**
 * Without an available update the row stays and offers to check for one, so its key and its action
 * are the same in both states.
 */
function renderUpdateRow(): Markup {
  const newer = getAvailableUpdate();
  return renderLink(
    'update',
    renderSettingIcon('download', newer !== null),
    newer ? T('Обновить до {v}', { v: newer.version }) : T('Проверить обновления'),
    newer ? T('Новая версия на сервере') : T('Новая версия скачивается прямо в приложении'),
  );
}

/**
 * Returns two rows: the link to the support form and a hint on how messages are delivered. The
 * hint depends on whether the server is enabled.
 */
function renderSupportRows(): MarkupPart {
  const n = listOutboxMessages().length;
  // The number of waiting messages is added only above zero. With an empty outbox the second part
  // is `false` rather than a text saying 0.
  const note = joinWithMiddleDots(T('Ошибка, вопрос или идея'), n > 0 && T('ждут отправки: {n}', { n }));
  const way = server.enabled()
    ? T('Сообщения уходят на сервер приложения. Если нет связи, они подождут на устройстве и уйдут сами.')
    : T(
        'Сообщения, написанные сейчас, сохранятся на устройстве и уйдут автоматически, когда появится связь с сервером.',
      );
  return [
    renderLink('support', renderSettingIcon('chat'), T('Написать в поддержку'), note),
    renderSettingContentRow(html`<p class="hint">${way}</p>`),
  ];
}

/**
 * The button only carries the key 'wipe'. The work is done by confirmAndDeleteAllData, which
 * `actions` below assigns to that key.
 */
function renderWipeCard(): Markup {
  return renderSettingCard(
    { title: T('Сброс'), key: 'wipe' },
    renderSettingContentRow(html`<button type="button" class="btn danger" data-s="wipe">${icon('trash')}${T('Удалить все данные')}</button>
      <p class="hint">${T('Сначала сохраните резервную копию: меню → «Экспорт и импорт».')}</p>`),
  );
}

/**
 * The markup is built from the current state on each call and nothing is kept between calls.
 * `redrawEvents` therefore has to name the events after which the update row or the support rows
 * may read differently.
 */
export const aboutSettingsPage: SettingsPage = {
  renderMarkup() {
    const version = joinWithMiddleDots(T('Версия {v}', { v: app.version }), describePlatform(app.info));
    const changes = T('Изменения в версии {v} и раньше', { v: getLatestReleaseNote().v });
    return renderSettingColumns(
      [
        renderSettingCard({ key: 'version' }, renderSettingContentRow(renderAppLogoAndName('Jovimar', [version]))),
        renderSettingCard({}, [
          renderUpdateRow(),
          renderLink('whatsnew', renderSettingIcon('note'), T('Что нового'), changes),
          renderSupportRows(),
        ]),
      ],
      [renderWipeCard()],
    );
  },
  actions: {
    update: openUpdateSheet,
    // The arrow functions here and for `support` call the openers without arguments, so whatever
    // an action is called with doesn't reach them.
    whatsnew: () => openFullReleaseNotes(),
    support: () => openSupportForm(),
    wipe: confirmAndDeleteAllData,
  },
  redrawEvents: ['update', 'server:account', 'server:sent'],
};
