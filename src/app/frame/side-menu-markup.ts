import { pf } from '../pf';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import { renderThemedAppLogo } from '../appearance/logo';
import { getTopLevelPage } from '../pages/pages';
import { state } from '../state';
import { type SideMenuItem, getSideMenuItemGroups } from './side-menu-items';
import { getQuoteStatusTexts } from './status';

function renderMenuHeader(): Markup {
  return html`<header class="dr-head">${renderThemedAppLogo('dr-logo-img')}
    <div class="stretch"><b>Jovimar</b><small class="ell">v${state.version} · ${getQuoteStatusTexts()[0]}</small></div>
    <button type="button" class="icon-btn" data-menu-close aria-label="${T('Закрыть')}">${icon('close')}</button></header>`;
}

function renderAccountButton(): Markup {
  const user = QZ.server?.user() ?? null;
  const name = user?.nick || user?.mail || '';
  const picture = user
    ? QZ.profile?.avatar(user.avatar, name, 40, user.glow)
    : html`<span class="ava">${icon('lock')}</span>`;
  const title = user ? (user.nick && QZ.profile?.nameHtml(user.nick, user)) || name : T('Войти или создать аккаунт');
  const signedIn = user?.nick && user.mail ? user.mail : T('Профиль и синхронизация');
  return html`<button type="button" class="dr-acc" data-menu="profile">${picture}
    <span class="stretch"><b class="${user && 'ell'}">${title}</b><small>${user ? signedIn : T('Синхронизация между устройствами')}</small></span>${icon('chevR')}</button>`;
}

function renderPortfolioList(): Markup {
  const count = pf.count();
  return html`<section class="dr-pf"><h3>${icon('portfolio')}${count > 1 ? T('Портфели · {n}', { n: count }) : T('Портфель')}</h3>
    ${pf.dropHtml(true)}
    <button type="button" data-pfnew>${icon('plus')}<span class="stretch">${T('Новый портфель')}</span></button></section>`;
}

function renderItemBadge(item: SideMenuItem): Markup | null {
  if (item.id === 'alerts') return html`<span class="badge cnt" id="dr-bell-badge" hidden></span>`;
  if (item.id === 'update') return html`<small data-update hidden></small>`;
  if (!item.hidden) return null;
  return html`<span title="${T('Пользователи не видят')}">${icon('eyeOff')}</span>`;
}

function renderMenuItem(item: SideMenuItem): Markup {
  const shown = state.view !== null && getTopLevelPage(state.view) === item.id;
  return html`<button type="button" class="dr-i${shown && ' active'}" ${shown && html`aria-current="page"`} data-menu="${item.id}">${icon(item.icon)}<span class="stretch ell">${T(item.label)}</span>${renderItemBadge(item)}</button>`;
}

export function renderSideMenu(): Markup {
  const [pages, rest] = getSideMenuItemGroups();
  return html`${renderMenuHeader()}${renderAccountButton()}${renderPortfolioList()}
    <nav>${pages.map(renderMenuItem)}<hr>${rest.map(renderMenuItem)}</nav>
    <footer>${getQuoteStatusTexts().join(' · ')}</footer>`;
}
