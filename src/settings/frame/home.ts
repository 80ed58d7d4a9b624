/** The home page of the settings, with the account, the search and a tile for each group. */
import { listOutboxMessages } from '../../account/outbox/outbox';
import { securityData } from '../../account/security/protection';
import { openProfileOrSignIn } from '../../app/frame/side-menu-items';
import { renderSettingCard, renderClickableSettingRow } from '../../app/kit/setting-rows';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import type { Settings } from '../../diary/settings';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { renderAccountCard } from './account-card';
import { type SettingsGroup, type SettingsGroupId, getVisibleSettingsGroups, isSignedIn } from './groups';
import { openSettingsGroup, type SettingsPage } from './page';
import { FILES_ENTRY, type SettingsSearchEntry, searchSettings, getSettingsGroupTitle } from './search';
import { GROUP_SUMMARIES } from './summaries';
import './home.css';
import { $, setHtml } from '../../foundation/ui/elements';
import { renderDotSeparatedText } from '../../foundation/ui/dot-separated';

/**
 * The record needs a page for each group id, so adding an id to `SettingsGroupId` without a page
 * is a type error.
 */
export type SettingsPages = Readonly<Record<SettingsGroupId, SettingsPage>>;

/**
 * A new version takes precedence over the number of waiting messages, so the tile has at most one
 * badge. The comparison with 0 keeps a bare "0" out of the tile.
 */
function renderAboutBadge(): MarkupPart {
  if (QZ.update?.available()) return html`<span class="badge cnt">${T('Новая версия')}</span>`;
  const waiting = listOutboxMessages().length;
  return waiting > 0 && html`<span class="badge warn">${waiting}</span>`;
}

/**
 * `data-grp` carries the group's id to the click handler `grp` below. The title is translated only
 * here because the list of groups holds Russian phrases.
 */
function renderGroupTile({ id, icon: sign, title, color }: SettingsGroup, settings: Settings): Markup {
  return html`<button type="button" class="card set-tile" data-grp="${id}"><span class="op-ic" style="--c:${color}">${icon(sign)}</span>
    <span class="stretch"><b><span class="title">${T(title)}</span>${id === 'about' && renderAboutBadge()}</b><small>${renderDotSeparatedText([GROUP_SUMMARIES[id](settings)])}</small></span>${icon('chevR', 'setting-go')}</button>`;
}

/**
 * Finds out which settings exist right now by rendering the pages of the groups and looking for
 * the rows in their markup. The map lives for one search, so a page is rendered at most once per
 * search, and the next search sees the current state again.
 */
function renderSearchResults(searchText: string, pages: SettingsPages): Markup {
  const renderedPages = new Map<SettingsGroupId, string>();
  const isThere = ([key, , group]: SettingsSearchEntry): boolean => {
    // This entry has no row to look for: its result runs an action instead of opening a group. It
    // must be accepted before the lookup.
    if (key === FILES_ENTRY) return true;
    // A signed-out user has no account group, so its page isn't rendered and its settings aren't
    // offered.
    if (!getVisibleSettingsGroups().some(({ id }) => id === group)) return false;
    // The markup made for the search comes first because `renderMarkup` of such a page may send
    // requests, and this code runs while the user types.
    const page =
      renderedPages.get(group) ??
      String(pages[group].renderMarkupForSearch?.() ?? pages[group].renderMarkup(requireOpenDiary().settings));
    renderedPages.set(group, page);
    // The closing quote makes the key match as a whole: `pin` isn't found in `data-key="ping"`.
    return page.includes(`data-key="${key}"`);
  };
  // A hit can be replaced by the setting it depends on. If the row `bio` isn't on the page but
  // `pin` is, the result leads to `security|pin`.
  const rows = searchSettings(searchText, isThere).map(([key, title, group]) =>
    key === FILES_ENTRY
      ? renderClickableSettingRow({ title: T(title) }, html`data-s="${FILES_ENTRY}"`)
      : renderClickableSettingRow(
          { title: T(title), note: getSettingsGroupTitle(group) },
          html`data-goto="${group}|${key}"`,
        ),
  );
  const nothing = html`<section class="card"><p class="sub">${T('Ничего не нашлось')}</p></section>`;
  return html`<div class="win">${rows.length > 0 ? renderSettingCard({}, rows) : nothing}</div>`;
}

/**
 * Swaps the tiles for the results. A text of spaces counts as empty, which clears the results and
 * shows the tiles again.
 */
function showSearchResults(host: HTMLElement, searchText: string, pages: SettingsPages): void {
  const hasSearchText = searchText.trim() !== '';
  setHtml($('#set-found', host), hasSearchText ? renderSearchResults(searchText, pages) : html``);
  $('#set-groups', host)?.toggleAttribute('hidden', hasSearchText);
}

export const createSettingsHomePage = (pages: SettingsPages): SettingsPage => ({
  renderMarkup(settings) {
    const label = T('Поиск в настройках');
    return html`<div class="set-home">${renderAccountCard()}<div class="set-main">
      <label class="in">${icon('search')}<input type="search" id="set-q" autocomplete="off" placeholder="${label}" aria-label="${label}"></label>
      <div id="set-found" aria-live="polite"></div>
      <div class="win" id="set-groups">${getVisibleSettingsGroups().map((group) => renderGroupTile(group, settings))}</div>
    </div></div>`;
  },
  // The listener is on the host, which input events bubble up to. When the whole page is rendered
  // again during typing, `trackFieldEdits` copies the text to the new field and sends an input
  // event, which brings the results back. This works because `createSettingsView` calls `onOpened`
  // before `trackFieldEdits`.
  onOpened(host) {
    host.addEventListener(
      'input',
      ({ target }) => target instanceof HTMLInputElement && showSearchResults(host, target.value, pages),
    );
    // The summary of the security page says whether the account asks for codes.
    if (isSignedIn()) securityData.loadIfMissing();
  },
  clickHandlers: {
    grp: (group) => openSettingsGroup(group),
    // Takes apart the value that `renderSearchResults` wrote: `security|pin` opens the security
    // group and passes on `pin` as the row to highlight.
    goto(place) {
      const [group = '', key] = place.split('|');
      openSettingsGroup(group, key);
    },
  },
  actions: { account: openProfileOrSignIn, [FILES_ENTRY]: () => QZ.forms?.dataSheet?.() },
  redrawEvents: ['update', 'fx:changed', 'cloud', 'server:account', 'server:security', 'server:sent'],
});
