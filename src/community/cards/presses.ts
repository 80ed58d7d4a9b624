/** What the buttons of a card do, wherever it stands. */
import { server } from '../../account/server';
import { QZ } from '../../foundation/qz';
import { openArticle } from '../kit/outside';
import type { ClickHandlers } from '../../foundation/ui/click-delegation';
import { viewPictures } from '../kit/viewer';
import { type Reactable, reactionPresses } from '../reactions/react';
import { picturesOf } from './card';
import { findPost, type Post } from './held';
import { postMenu } from './menu';
import { reader } from './reader';
import { share } from './share';

export function reactablePost(id: string): Reactable | undefined {
  const record = findPost(id);
  return record && { record, send: (kind, on) => server.react(record.feed, id, kind, on) };
}

function onPost(act: (post: Post) => unknown): (id: string) => void {
  return (id) => {
    const post = findPost(id);
    if (post) act(post);
  };
}

/** `answer` leads to the post's replies. */
export function cardPresses(answer: (post: Post) => void): ClickHandlers {
  return {
    vuser: (id) => QZ.profile?.viewSheet(id),
    vurl: (address, button) => openArticle(address, button.dataset['vtitle']),
    ...reactionPresses(reactablePost),
    vimg(value) {
      const cut = value.lastIndexOf('|');
      const post = findPost(value.slice(0, cut));
      const addresses = post ? picturesOf(post).map(({ url }) => url) : [];
      viewPictures(addresses, Number(value.slice(cut + 1)));
    },
    vthread: onPost(answer),
    vmenu: onPost((post) => postMenu(post, () => answer(post))),
    vread: onPost(reader),
    vshare: onPost(share),
  };
}
