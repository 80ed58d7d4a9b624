/** The three sections of the community page, and their descriptions for when no app server is configured. */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import type { FeedKind } from '../rules/records';

export const FEED_SECTIONS = {
  news: {
    name: 'Новости',
    icon: 'news',
    title: 'Новости рынка',
    text: 'Новости о криптовалютах из известных изданий и посты известных людей. Каждую можно прочитать полностью и открыть первоисточник.',
    points: [
      'Статья целиком прямо в приложении',
      'Ссылки на первоисточники',
      'Подтверждённые несколькими изданиями — с отметкой',
    ],
  },
  community: {
    name: 'Сообщество',
    icon: 'users',
    title: 'Сообщество',
    text: 'Лента участников: обзоры портфелей без сумм, сделки и мнения, обсуждения под каждой записью.',
    points: [
      'Публикации и комментарии',
      'Подписки на авторов',
      'Ваш портфель видят только в долях — если вы сами решите им поделиться',
    ],
  },
  ideas: {
    name: 'Идеи',
    icon: 'bulb',
    title: 'Идеи',
    text: 'Инвестиционные идеи с целью и сроком: за ними можно следить, а приложение покажет, сбылась ли идея.',
    points: [
      'Идея: актив, направление, цель, срок',
      'Фото и скриншоты к идее',
      'Предложения по развитию приложения — тоже здесь',
    ],
  },
} as const satisfies Record<FeedKind, unknown>;

/** Returns "news" for a missing or unknown name. */
export function parseFeedKind(stored: unknown): FeedKind {
  return typeof stored === 'string' && Object.hasOwn(FEED_SECTIONS, stored) ? (stored as FeedKind) : 'news';
}

export function renderFeedTabs(active: FeedKind, dataAttribute: string): Markup {
  const buttons = Object.entries(FEED_SECTIONS).map(
    ([id, section]) =>
      html`<button type="button" class="${id === active && 'active'}" aria-pressed="${String(id === active)}" data-${dataAttribute}="${id}" title="${T(section.name)}">${icon(section.icon)}<span class="ell">${T(section.name)}</span></button>`,
  );
  return html`<div class="seg full v-tabs" role="group">${buttons}</div>`;
}
