import { server } from '../../../account/server';
import { renderHintParagraph } from '../../../account/sheets/form-parts';
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { formatMoney } from '../../../foundation/text/money';
import { formatNumber } from '../../../foundation/text/numbers';
import { formatRelativeTime } from '../../../foundation/time/date-text';
import { renderAvatar, getNameHue } from '../../people/avatar';
import { renderAnimatedStickerBackground, renderNegativeRatingBackground } from '../../people/effects';
import { renderGlowCssVariables, isProfileGlowAnimated } from '../../people/glow';
import { renderUserName } from '../../people/name';
import { renderRatingLevelSticker } from '../../people/sticker';
import { findGlow, type ProfileLook } from '../../rules/look';
import { getRatingLevel, type RatingLevel } from '../../rules/ranks';
import type { PublicProfile } from '../../rules/records';
import { parseTickers } from '../../rules/tickers';
import { renderAddCoinButton, renderFavoriteCoinChips } from '../coins/favorite-coin-chips';
import { renderBanWarning, formatDay, renderRankIcon } from '../shared-markup';
import { renderRatingHelpButton } from './rating-help';
import './profile-card.css';

function renderCover(
  { nick, avatar: photoPath }: PublicProfile,
  { badge, glow }: ProfileLook,
  rank: RatingLevel,
): Markup {
  const url = server.avatarUrl(photoPath);
  const photo = url && html`<img class="av-img" src="${url}" alt="" referrerpolicy="no-referrer">`;
  const effect = rank.neg ? renderNegativeRatingBackground(rank) : renderAnimatedStickerBackground(badge);
  return html`<div class="pv-cover ${findGlow(glow) && 'lit'} ${isProfileGlowAnimated(glow) && 'shimmers'}" style="--avh:${getNameHue(nick ?? '')};${renderGlowCssVariables(glow)}">${photo}${effect}</div>`;
}

function renderHeader(profile: PublicProfile, rank: RatingLevel): Markup {
  const { nick, role } = profile;
  const look: ProfileLook = rank.neg ? {} : profile;
  const since = formatDay(profile.created);
  const staff = role === 'admin' && html`<span class="badge">${T('команда')}</span>`;
  return html`<header>${renderCover(profile, look, rank)}<div class="pv-head">${renderAvatar(profile.avatar, nick, 96, look.glow)}
    <div class="stretch"><h3 class="pv-name">${renderUserName(nick, look, 'ell')}${rank.neg && renderRankIcon(rank)}${staff}</h3>
      ${since && renderHintParagraph(T('В «Ruzer» с {d}', { d: since }))}</div></div></header>`;
}

function renderRank(rating: number, { key, icon: emoji, name, next, nextName, part, neg }: RatingLevel): Markup {
  const ahead =
    next === null
      ? T('Высшее звание')
      : T('{n} до звания «{l}»', { n: formatNumber(next - rating, 0), l: T(nextName ?? '') });
  return html`<section class="pv-rank pv-plate">${renderRatingLevelSticker(key, emoji, 44)}<div class="stretch">
    <p><b>${T(name)}</b><span class="sub num">${T('рейтинг {n}', { n: formatNumber(rating, 0) })}</span></p>
    <div class="pv-bar ${neg && 'neg'}"><i style="width:${Math.round(part * 100)}%"></i></div>${renderHintParagraph(ahead)}</div>
    ${renderRatingHelpButton(T('Как считается рейтинг'))}</section>`;
}

const renderCount = (label: string, n = 0, cls = ''): Markup =>
  html`<div class="${cls}"><dt>${label}</dt><dd class="fig">${formatNumber(n ?? 0, 0)}</dd></div>`;

function renderCounts({ rating, articles, posts, replies, ideas }: PublicProfile): Markup {
  return html`<dl class="pv-counts">${[
    rating != null && renderCount(T('Рейтинг'), rating, 'pv-rating'),
    renderCount(T('Статьи'), articles ?? posts),
    renderCount(T('Ответы'), replies),
    ideas != null && renderCount(T('Идеи'), ideas),
  ]}</dl>`;
}

function renderAbout({ about, hidden }: PublicProfile): MarkupPart {
  if (!about) return hidden && renderHintParagraph(T('Фото и «о себе» скрыты после жалоб.'));
  return html`<section class="pv-part"><h4 class="pv-label">${T('О себе')}</h4><p class="pv-text">${about}</p></section>`;
}

function renderDeposit({ deposit }: PublicProfile): MarkupPart {
  if (deposit?.usd == null) return null;
  const at = Date.parse(deposit.at);
  return html`<section class="pv-deposit">${icon('wallet')}<div class="stretch">${T('Размер депозита')}
    ${at > 0 && renderHintParagraph(T('обновлён {t}', { t: formatRelativeTime(at) }))}</div><b class="fig">${formatMoney(deposit.usd, 'USD', { dec: 0 })}</b></section>`;
}

function renderFavoriteCoins(tickers: readonly string[], isOwn: boolean): MarkupPart {
  const some = tickers.length > 0;
  if (!some && !isOwn) return null;
  const change =
    isOwn && some && html`<button type="button" class="mini" data-favadd>${icon('edit')}${T('Изменить')}</button>`;
  const chips = some
    ? renderFavoriteCoinChips(tickers)
    : html`<div class="fav-chips">${renderAddCoinButton(T('Добавить любимые монеты'))}</div>`;
  return html`<section class="pv-part"><h4 class="pv-label">${T('Любимые монеты')}${change}</h4>${chips}</section>`;
}

/** Renders a message in place of the profile: that it is loading, or why it couldn't be loaded. */
export function renderProfileMessage(message: Markup): Markup {
  return html`<div class="pv-stack"><div class="pv-cover bare"></div>${message}</div>`;
}

export function renderProfileCard(profile: PublicProfile, isOwn: boolean, posts: MarkupPart): Markup {
  const { rating, banned, tickers } = profile;
  const rank = getRatingLevel(rating);
  const report = html`<button type="button" class="link pv-report" data-report>${icon('shield')}${T('Пожаловаться на профиль')}</button>`;
  return html`<div class="pv-stack">${[
    renderHeader(profile, rank),
    banned && renderBanWarning(),
    rating != null && renderRank(rating, rank),
    renderCounts(profile),
    renderAbout(profile),
    renderDeposit(profile),
    renderFavoriteCoins(parseTickers(tickers), isOwn),
    rating != null && posts,
    !isOwn && report,
  ]}</div>`;
}
