/** The markup around the posts on the community page. */
import { listOutboxMessages } from '../../account/outbox/outbox';
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { renderAvatar } from '../people/avatar';
import { renderUserName } from '../people/name';
import type { FeedKind } from '../rules/records';
import { renderEmptyFeed } from './feed-list';
import { FEED_SECTIONS } from './sections';
import { renderChoiceChips } from '../../foundation/ui/choices';

const COMPOSE_BUTTONS = {
  news: ['news', 'Написать новость'],
  community: ['edit', 'Написать пост'],
  ideas: ['bulb', 'Предложить идею'],
} as const;

function renderGuestCard(): Markup {
  const text = T(
    'Читать можно без аккаунта. Чтобы ставить реакции, писать посты и отвечать, войдите или создайте аккаунт.',
  );
  return html`<div class="card v-guest">${icon('user')}<p>${text}</p>
    <button type="button" class="btn sm primary" data-vacc>${icon('user')}${T('Войти или создать аккаунт')}</button></div>`;
}

export function renderAccountBar(): Markup {
  const user = server.user();
  const [name, line] = user?.nick
    ? [renderUserName(user.nick, user), T('Ваш профиль в «Ruzer» — рейтинг, статьи и идеи')]
    : [T('Создайте профиль'), T('Имя, фото и пара слов о себе — чтобы писать и отвечать')];
  return html`${renderAvatar(user?.avatar, user?.nick || user?.mail, 40, user?.glow)}<span class="stretch"><b>${name}</b><small class="hint">${line}</small></span>${icon('chevR')}`;
}

/**
 * Renders the user's account, or a sign-in button for guests, and the button for writing a post. In the news feed, only
 * admins see the button for writing.
 */
export function renderFeedHeader(feed: FeedKind): Markup {
  const isSignedIn = server.signedIn();
  const [iconName, buttonText] = COMPOSE_BUTTONS[feed];
  const write = html`<div class="card v-write"><button type="button" class="btn ${isSignedIn && 'primary'}" data-vcompose>${icon(iconName)}${T(buttonText)}</button></div>`;
  return html`<div class="win v-top">${isSignedIn ? html`<button type="button" class="card v-me" data-vprofile>${renderAccountBar()}</button>` : renderGuestCard()}${(feed !== 'news' || server.isAdmin()) && write}</div>`;
}

export function renderNewsFilter(filter: string): Markup {
  const choices = [
    ['all', T('Все новости'), 'news'],
    ['important', T('Важные'), 'zap'],
  ] as const;
  return renderChoiceChips(choices, filter, 'vnf', 'v-filter');
}

/**
 * Returns the text that an empty feed shows below its heading. Returns null for the unfiltered news: only admins write
 * them, so there is nothing to suggest to the user.
 */
function getEmptyReason(feed: FeedKind, filter: string | null): string | null {
  if (feed !== 'news') return T('Станьте первым — напишите пост.');
  if (filter !== 'important') return null;
  return T(
    'Важных новостей пока нет. Важные — о регуляторах, ставках, ETF, крупных деньгах и взломах, а также подтверждённые несколькими изданиями.',
  );
}

export function renderFilteredEmptyFeed(feed: FeedKind, filter: string | null): Markup {
  const reason = getEmptyReason(feed, filter);
  return renderEmptyFeed(feed, T('Пока пусто'), reason && html`<p>${reason}</p>`);
}

function renderIdeaOffer(): Markup {
  const waiting = listOutboxMessages('idea').length;
  const text = T(
    'Напишите её уже сейчас: она сохранится на устройстве и уйдёт разработчику, как только подключится сервер.',
  );
  return html`<div class="card v-soon"><h3 class="title">${T('Есть идея для приложения?')}</h3><p class="sub">${text}</p>
    <button type="button" class="btn primary" data-videa>${icon('bulb')}${T('Предложить идею')}</button>
    ${waiting > 0 && html`<p class="hint">${T('Ждут отправки: {n}', { n: waiting })}</p>`}</div>`;
}

/** Describes what a section of the community page will offer. Shown while no app server is configured. */
export function renderComingSoonFeed(feed: FeedKind): Markup {
  const { icon: iconName, title, text, points } = FEED_SECTIONS[feed];
  const note = T('Раздел заработает вместе с сервером приложения. Обновление придёт обычной новой версией.');
  return html`<div class="win v-main"><div class="card v-soon">${icon(iconName)}
    <h3><span class="title">${T(title)}</span><span class="badge v-mark">${T('Скоро')}</span></h3><p class="sub">${T(text)}</p>
    <ul>${points.map((point) => html`<li>${icon('check')}${T(point)}</li>`)}</ul><p class="hint">${note}</p></div>
    ${feed === 'ideas' && renderIdeaOffer()}</div>`;
}
