/** The frame around every page: header, side bar and tab bar. */
import { translateWithMarkup, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import { renderThemedAppLogo, renderThemedCommunityLogo } from '../appearance/logo';
import { getActiveSkin } from '../appearance/skins';
import { canOpenPage } from '../pages/feature-access';
import { getPageHeadingPhrases, type MAIN_TABS } from '../pages/pages';
import { state } from '../state';

/**
 * A tuple of page id, label and icon name, derived from the list of main tabs so that both stay in
 * step.
 */
type Tab = (typeof MAIN_TABS)[number];

/**
 * The dot appears in both the side bar and the header, so it is marked by a data attribute; an id
 * would occur twice in the page. It contains no text that depends on the language, so one constant
 * can be shared.
 */
const NET_DOT = html`<i class="brand-dot net-wait" data-netdot></i>`;
/**
 * It starts hidden in both places, and code that reveals it has to reach both copies.
 */
const UPDATE_DOT = html`<i class="upd-dot" hidden></i>`;

function renderSidebarButton([id, label, name]: Tab): Markup {
  return html`<button type="button" data-nav="${id}">${icon(name)}<span class="ell">${T(label)}</span></button>`;
}

function renderSidebar(tabs: readonly Tab[]): Markup {
  // Settings isn't taken from `tabs` but appended to the side bar here, so `renderTabBar` doesn't
  // receive it.
  const settings: Tab = ['settings', 'Настройки', 'settings'];
  return html`<aside class="sidebar">
    <button type="button" class="side-logo" id="side-menu-btn" aria-label="${T('Меню')}" aria-haspopup="dialog">${renderThemedAppLogo()}${NET_DOT}${UPDATE_DOT}<i class="bell-badge" hidden></i></button>
    <nav class="side-nav">${tabs.map(renderSidebarButton)}${renderSidebarButton(settings)}</nav>
    <section class="side-q"><h2>${T('Котировки')}</h2><div id="side-quotes"></div></section>
    <p class="side-foot">Jovimar<br>v${state.version}</p>
  </aside>`;
}

function renderHeader(): Markup {
  // Before a page has been chosen `state.view` may be unset, and the header then starts with the
  // headings of the overview.
  const [title, subtitle] = getPageHeadingPhrases(state.view ?? 'overview');
  return html`<header class="topbar">
    <div class="brand" id="brand">
      <button type="button" class="icon-btn" id="env-back" aria-label="${T('Назад')}">${icon('back')}</button>
      <button type="button" id="menu-btn" aria-label="${T('Меню')}" aria-haspopup="dialog">${renderThemedAppLogo()}${NET_DOT}${UPDATE_DOT}<i class="bell-badge" id="bell-badge" hidden></i></button>
      <div class="brand-txt"><h1 id="top-title" class="ell">${T(title)}</h1><p id="top-sub" class="ell">${T(subtitle)}</p></div>
    </div>
    <div class="status-pill" id="status-pill"><b class="st-1">${T('Подключение…')}</b><span class="st-2">${T('Котировки')}</span></div>
    ${canOpenPage('voice') && html`<button type="button" id="voice-btn" data-nav="voice" aria-label="${T('Ruzer')}">${renderThemedCommunityLogo()}</button>`}
  </header>`;
}

function renderFooter(): Markup {
  // The two placeholders let a translation decide the order of label and name. The name, sync and
  // backup elements start out empty and are found by their ids, so those ids must stay unique.
  return html`<footer class="footer-status"><span>${translateWithMarkup('{a}: {b}', { a: T('Портфель'), b: html`<b id="pf-name"></b>` })}</span>·<span id="sync-text"></span><i></i><span id="backup-text"></span></footer>`;
}

function renderTabBar(tabs: readonly Tab[]): Markup {
  const buttons = tabs.map(
    ([id, label, name]) =>
      html`<button type="button" class="tab" data-nav="${id}">${icon(name)}<span>${T(label)}</span></button>`,
  );
  // The number of tabs is exposed as `data-n`, and one dot is drawn per tab. With five tabs that
  // gives `data-n="5"` and five dots, so both follow the list when it changes.
  return html`<nav class="tabbar" data-n="${tabs.length}">${buttons}</nav>
    <div class="swipe-dots" id="swipe-dots" aria-hidden="true">${tabs.map(() => html`<i></i>`)}</div>`;
}

export function renderAppFrame(tabs: readonly Tab[]): Markup {
  // Side bar, header and tab bar are all rendered together, whatever the screen width. The strip
  // is added for one skin only, and the optional call leaves it out if its module isn't loaded.
  // `#view` stays empty here as the place for the page.
  return html`${renderSidebar(tabs)}
    <div class="main">${renderHeader()}${getActiveSkin().id === 'wallst' && QZ.ws?.stripHtml()}
      <main class="view" id="view"></main>${renderFooter()}</div>
    ${renderTabBar(tabs)}`;
}
