import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { shortenText } from '../../foundation/text/shorten';
import { renderAuthor, renderMenuButton, renderRelativeTime } from '../cards/author';
import { renderReactions } from '../reactions/reaction-row';
import type { FeedReply } from '../rules/records';

const MAX_QUOTE_LENGTH = 140;

/** The prefix of a reply's key in the buttons for reactions. The keys of posts have no prefix. */
export const REPLY_KEY_PREFIX = 'c:';

export function renderQuotedReply({ id, author, text }: FeedReply): Markup {
  return html`<button type="button" class="v-quote" data-vrgo="${id}"><b><bdi>${author || T('Аноним')}</bdi></b> <bdi>${shortenText(text ?? '', MAX_QUOTE_LENGTH)}</bdi></button>`;
}

/**
 * Shows the reply that was answered. If that reply isn't loaded, shows only its author, or that it was deleted. Returns
 * null for an answer to the post itself.
 */
export function renderParentReply(
  { replyTo }: Pick<FeedReply, 'replyTo'>,
  findReply: (id: string) => FeedReply | undefined,
): MarkupPart {
  if (!replyTo) return null;
  const loaded = findReply(replyTo.id);
  if (loaded) return renderQuotedReply(loaded);
  const words = replyTo.author ? T('ответ {a}', { a: replyTo.author }) : T('ответ на удалённый комментарий');
  return html`<p class="v-to" data-vrto="${replyTo.id}">${icon('chat')}<span class="ell">${words}</span></p>`;
}

export function renderReply(reply: FeedReply, findReply: (id: string) => FeedReply | undefined): Markup {
  const { id } = reply;
  const answer = html`<button type="button" class="v-act" data-vrreply="${id}">${T('Ответить')}</button>`;
  return html`<article class="v-reply" data-vrid="${id}">
    <div class="v-head">${renderAuthor(reply, 26)}${renderRelativeTime(reply.at)}${renderMenuButton('vrmenu', id)}</div>
    ${renderParentReply(reply, findReply)}<p class="v-text" dir="auto">${reply.text}</p>
    <div class="v-bar">${reply.reactions ? renderReactions(REPLY_KEY_PREFIX + id, reply, answer) : answer}</div></article>`;
}
