/** The library: articles written by the project's admins. Articles that a user has opened can be read again offline. */
import { views } from '../app/views';
import { QZ } from '../foundation/qz';
import { articlePage, view } from './library/article-page';
import { get, list, picture, remove, save, task } from './library/client';
import { editorPage } from './library/editor/editor-page';
import { listPage } from './library/list-page';
import { taskSheet } from './library/task-sheet';
import { video } from './library/upload-video';
import { libraryState, closed, editor, open } from './library/navigation';
import { host, pic } from './markdown/urls';
import { renderMarkdown } from './markdown/render-markdown';
import { inline } from './markdown/inline';
import { MARKS } from './markdown/snippets';

/**
 * The library's functions for other modules. `cur` is the id of the article that is being read, and `edit` the article
 * that is being written.
 */
export const lib = Object.assign(libraryState, {
  // requests to the server
  list,
  get,
  save,
  remove,
  task,
  picture,
  video,
  // the library's pages
  closed,
  open,
  editor,
  taskSheet,
  view,
  // the Markdown text of an article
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
