/** Opens the library's pages and checks whether the user may see them. */
import { isAdmin } from '../../account/client/account-record';
import { canOpenPage } from '../../app/pages/feature-access';
import { goToPage } from '../../app/pages/navigation';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, setInnerHtml } from '../../foundation/text/markup';
import { renderEmptyState } from '../../foundation/ui/empty-state';
import type { LibraryArticle } from '../rules/articles';

/** An article that is being written. A new article has no id until it is saved. */
export type ArticleDraft = Omit<LibraryArticle, 'id'> & { id?: string };

/** The id of the article that is being read, and the article that is being written. */
export const libraryState: { cur: string | null; edit: ArticleDraft | null } = { cur: null, edit: null };

export function openArticlePage(id: string): void {
  libraryState.cur = id;
  goToPage('lib-read', { dir: 1 });
}

export function createEmptyArticle(): ArticleDraft {
  return { title: '', summary: '', body: '', tags: [], cover: null, status: 'draft', pinned: false };
}

/** Opens the article editor. If no article is given, the editor starts a new one. */
export function openArticleEditor(article?: LibraryArticle | null): void {
  libraryState.edit = { ...createEmptyArticle(), ...structuredClone(article) };
  goToPage('lib-edit', { dir: 1 });
}

/**
 * Opens the library instead of a page that has nothing to show. This happens after the current navigation has ended,
 * because the address would otherwise name the wrong page.
 */
export function returnToLibrary(): void {
  queueMicrotask(() => goToPage('library'));
}

/** Returns true if the user may not see the library, and draws an explanation into `host`. */
export function explainIfLibraryClosed(host: HTMLElement): boolean {
  if (isAdmin() || canOpenPage('library')) return false;
  const explanation = html`<p><span class="badge warn">${icon('lock')}${T('Раздел в разработке')}</span></p>
    <p>${T('Пока он открыт только команде проекта.')}</p>`;
  const card = renderEmptyState('book', { title: T('Библиотека'), more: explanation });
  setInnerHtml(host, html`<div class="win lib-page"><section class="card">${card}</section></div>`);
  return true;
}
