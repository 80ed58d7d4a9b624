/** The library: articles written by the project's admins. Articles that a user has opened can be read again offline. */
import { views } from '../app/views';
import { QZ } from '../foundation/qz';
import { articlePage, openArticlePicture } from './library/article-page';
import {
  fetchArticle,
  fetchArticles,
  uploadArticlePicture,
  deleteArticle,
  saveArticle,
  askTeamToChangeArticle,
} from './library/client';
import { editorPage } from './library/editor/editor-page';
import { listPage } from './library/list-page';
import { openArticleTaskSheet } from './library/task-sheet';
import { uploadArticleVideo } from './library/upload-video';
import { libraryState, explainIfLibraryClosed, openArticleEditor, openArticlePage } from './library/navigation';
import { shortenUrl, resolvePictureUrl } from './markdown/urls';
import { renderMarkdown } from './markdown/render-markdown';
import { renderInlineMarkdown } from './markdown/inline';
import { MARKDOWN_BUTTONS } from './markdown/snippets';

/**
 * The library's functions for other modules. `cur` is the id of the article that is being read, and `edit` the article
 * that is being written.
 */
export const lib = Object.assign(libraryState, {
  // requests to the server
  list: fetchArticles,
  get: fetchArticle,
  save: saveArticle,
  remove: deleteArticle,
  task: askTeamToChangeArticle,
  picture: uploadArticlePicture,
  video: uploadArticleVideo,
  // the library's pages
  closed: explainIfLibraryClosed,
  open: openArticlePage,
  editor: openArticleEditor,
  taskSheet: openArticleTaskSheet,
  view: openArticlePicture,
  // the Markdown text of an article
  md: renderMarkdown,
  inline: renderInlineMarkdown,
  host: shortenUrl,
  pic: resolvePictureUrl,
  MARKS: MARKDOWN_BUTTONS,
});

QZ.lib = lib;
views['library'] = listPage;
views['lib-read'] = articlePage;
views['lib-edit'] = editorPage;
