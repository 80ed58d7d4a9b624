/** Shares a link to a post, which opens in any browser without the app. */
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { shortenText } from '../../foundation/text/shorten';
import { copyTextOrShow } from '../../foundation/ui/clipboard';
import type { Post } from './post-registry';
import { vibrate } from '../../foundation/ui/elements';

const MAX_TITLE_LENGTH = 90;

export async function sharePost(post: Post): Promise<void> {
  const link = server.shareUrl(post.feed, post.id);
  if (!link) return;
  const title = post.title || shortenText(post.text?.split('\n')[0] ?? '', MAX_TITLE_LENGTH);
  const lead = post.feed === 'ideas' ? T('Идея в «Ruzer» Jovimar') : T('Пост в «Ruzer» Jovimar');
  const text = `${T('{a}: {b}', { a: lead, b: title })}\n${link}`;
  vibrate();
  if (native.has('shareText')) await native.call('shareText', title, text);
  else if (typeof navigator.share === 'function') await navigator.share({ title, text }).catch(() => {});
  else await copyTextOrShow(link, T('Ссылка скопирована'));
}
