/** Click handlers for the buttons of a post's card, on every page where cards are shown. */
import { server } from '../../account/server';
import { QZ } from '../../foundation/qz';
import { openWebPageInReader } from '../kit/open-url';
import type { ClickHandlers } from '../../foundation/ui/click-delegation';
import { openImageViewer } from '../kit/image-viewer';
import { type ReactionTarget, createReactionClickHandlers } from '../reactions/toggle-reaction';
import { getPostPictures } from './card';
import { findPost, type Post } from './post-registry';
import { openPostMenu } from './menu';
import { openNewsReader } from './news-reader';
import { sharePost } from './share-post';

export function getPostReactionTarget(postId: string): ReactionTarget | undefined {
  const record = findPost(postId);
  return record && { record, send: (kind, on) => server.react(record.feed, postId, kind, on) };
}

function withPost(action: (post: Post) => unknown): (id: string) => void {
  return (id) => {
    const post = findPost(id);
    if (post) action(post);
  };
}

export function createPostCardClickHandlers(openReplies: (post: Post) => void): ClickHandlers {
  return {
    vuser: (id) => QZ.profile?.viewSheet(id),
    vurl: (address, button) => openWebPageInReader(address, button.dataset['vtitle']),
    ...createReactionClickHandlers(getPostReactionTarget),
    vimg(value) {
      const separator = value.lastIndexOf('|');
      const post = findPost(value.slice(0, separator));
      const urls = post ? getPostPictures(post).map(({ url }) => url) : [];
      openImageViewer(urls, Number(value.slice(separator + 1)));
    },
    vthread: withPost(openReplies),
    vmenu: withPost((post) => openPostMenu(post, () => openReplies(post))),
    vread: withPost(openNewsReader),
    vshare: withPost(sharePost),
  };
}
