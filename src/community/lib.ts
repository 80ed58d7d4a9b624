/** The library: articles that the project's admins write and anybody reads, also without a connection. */
import { views } from '../app/views';
import { QZ } from '../foundation/qz';
import { articlePage, view } from './library/article-page';
import { get, list, picture, remove, save, task } from './library/client';
import { editorPage } from './library/editor/page';
import { listPage } from './library/list-page';
import { taskSheet } from './library/task-sheet';
import { video } from './library/video';
import { chosen, closed, editor, open } from './library/navigation';
import { host, pic } from './markdown/addresses';
import { renderMarkdown } from './markdown/render-markdown';
import { inline } from './markdown/inline';
import { MARKS } from './markdown/snippets';

/** With `cur` and `edit`: what its pages show. */
export const lib = Object.assign(chosen, {
  // the server
  list,
  get,
  save,
  remove,
  task,
  picture,
  video,
  // the pages
  closed,
  open,
  editor,
  taskSheet,
  view,
  // an article's text
  md: renderMarkdown,
  inline,
  host,
  pic,
  MARKS,
});

QZ.lib = lib;
views['library'] = listPage;
views['lib-read'] = articlePage;
views['lib-edit'] = editorPage;
