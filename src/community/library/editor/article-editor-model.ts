/** The state of the article editor: the article, the selection in its text, and what has been saved. */
import { isServerUnreachable } from '../../../account/client/requests';
import { showRequestError } from '../../../account/client/show-request-error';
import { getRequestErrorCode, type ServerError } from '../../../account/server-error';
import { T } from '../../../foundation/i18n';
import { insertSnippet, type MarkdownSnippet } from '../../markdown/snippets';
import type { ArticleFields, LibraryArticle, LibraryAttachment } from '../../rules/articles';
import { fetchArticle, saveArticle } from '../client';
import { createEmptyArticle, type ArticleDraft } from '../navigation';
import { pickEditableArticleFields, UnsavedArticleStore } from './unsaved-article-store';
import { withLoadingOverlay } from '../../../foundation/ui/loading-overlay';
import { toast } from '../../../foundation/ui/toasts';
import { askToConfirm } from '../../../foundation/ui/sheets/dialogs';

/**
 * Returns null if the server hasn't found the article, and throws any other error. An article isn't found if it was
 * deleted, or if it is a draft and the admin's session has ended. When the article is saved, the user learns which of
 * the two has happened.
 */
function returnNullIfDeleted(error: unknown): null {
  if (getRequestErrorCode(error) === 'not_found') return null;
  throw error;
}

export class ArticleEditorModel {
  tab: 'text' | 'view' = 'text';
  /** The start and end of the selected text. At first, both are the end of the article. */
  selection: readonly [from: number, to: number];
  /** The tags as typed. The article's list of tags can't hold an unfinished entry such as a comma at the end. */
  typedTags = '';
  readonly unsaved: UnsavedArticleStore;
  private unconfirmedFields: Partial<ArticleFields> | null = null;

  constructor(
    readonly article: ArticleDraft,
    isOnScreen: () => boolean,
  ) {
    Object.assign(article, pickEditableArticleFields(article));
    this.unsaved = new UnsavedArticleStore(article, isOnScreen);
    this.selection = [article.body.length, article.body.length];
    this.typedTags = article.tags.join(', ');
  }

  updateField(name: string, value: string): void {
    if (name === 'title' || name === 'summary' || name === 'body') this.article[name] = value;
    if (name !== 'tags') return;
    this.typedTags = value;
    this.article.tags = value
      .split(/[,\n]/)
      .map((tag) => tag.trim().replace(/^#/, ''))
      .filter(Boolean);
  }

  get selectedText(): string {
    return this.article.body.slice(...this.selection);
  }

  replaceSelection(snippet: MarkdownSnippet): void {
    const { text, caret } = insertSnippet(this.article.body, ...this.selection, snippet);
    this.article.body = text;
    this.selection = [caret, caret];
  }

  /** Inserts a snippet at the start of the selection and keeps the selected text. */
  insertAtCaret(snippet: MarkdownSnippet): void {
    this.selection = [this.selection[0], this.selection[0]];
    this.replaceSelection(snippet);
  }

  /**
   * Ignores an attachment that the article already has, because the server returns the same one for a repeated upload.
   */
  addAttachment(attachment: LibraryAttachment): void {
    const held = (this.article.images ??= []);
    if (!held.some(({ id }) => id === attachment.id)) held.push(attachment);
  }

  /** The error message for a missing title or text, or null. */
  private getMissingFieldText(): string | null {
    if (!this.article.title.trim()) return T('Напишите заголовок');
    return this.article.body.trim() ? null : T('Напишите текст статьи');
  }

  /**
   * Saves the given fields, and creates the article if it has no id yet. If an earlier request to create the article
   * got no response, the fields of that request are sent again first. The server recognizes them and doesn't create a
   * second article. The given fields are then saved to the existing one.
   */
  private async saveFields(fields: Partial<ArticleFields>): Promise<LibraryArticle> {
    const { article } = this;
    if (article.id) return saveArticle(article.id, { ...fields, baseRev: article.rev });
    const first = (this.unconfirmedFields ??= fields);
    try {
      const created = await saveArticle(null, first);
      this.unconfirmedFields = null;
      article.id = created.id;
      return first === fields ? created : await saveArticle(created.id, fields);
    } catch (error) {
      if (!isServerUnreachable(error as ServerError)) this.unconfirmedFields = null;
      throw error;
    }
  }

  private async saveWithOverlay(extra?: Partial<ArticleFields>): Promise<string> {
    const { article } = this;
    this.unsaved.markSent();
    const saved = await withLoadingOverlay(() => this.saveFields({ ...pickEditableArticleFields(article), ...extra }));
    // The typed text is kept even if the server has changed it, because the positions of the selection refer to the
    // typed text.
    Object.assign(article, saved, { body: article.body });
    this.unsaved.markSaved();
    return saved.id;
  }

  private async saveWithRetries(extra?: Partial<ArticleFields>): Promise<string | null> {
    for (;;) {
      try {
        return await this.saveWithOverlay(extra);
      } catch (error) {
        const known = getRequestErrorCode(error) === 'conflict' || getRequestErrorCode(error) === 'not_found';
        if (!known) throw error;
        if (!(await this.confirmRetry(error))) return null;
      }
    }
  }

  /** Restores the article as it is on the server. A new article becomes empty. */
  async revert(): Promise<void> {
    const { id } = this.article;
    const saved = id ? await withLoadingOverlay(() => fetchArticle(id)) : createEmptyArticle();
    Object.assign(this.article, saved, pickEditableArticleFields(saved));
    this.typedTags = saved.tags.join(', ');
    this.unsaved.markSaved();
  }

  /**
   * Returns whether the article can be saved. If another tab or another admin has changed it on the server in the
   * meantime, the user is asked whether to replace these changes.
   */
  private async confirmOverwrite(): Promise<boolean> {
    const { id } = this.article;
    const onServer = id ? await withLoadingOverlay(() => fetchArticle(id)).catch(returnNullIfDeleted) : null;
    const isUnchanged = !onServer || this.unsaved.isBasedOn(onServer);
    const text = T('Пока вы писали, статья изменилась на сервере. Если сохранить сейчас, останется только ваш текст.');
    if (!isUnchanged && !(await askToConfirm(T('Статья'), text, T('Сохранить'), true))) return false;
    if (onServer) this.article.rev = onServer.rev;
    return true;
  }

  /**
   * Returns whether the article should be saved again after an error. The user is asked if the article was changed or
   * deleted on the server in the meantime.
   */
  private async confirmRetry(error: unknown): Promise<boolean> {
    if (getRequestErrorCode(error) === 'conflict') return this.confirmOverwrite();
    if (getRequestErrorCode(error) !== 'not_found' || !this.article.id) return false;
    const text = T('Пока вы писали, статью удалили. Сохранить её как новую?');
    if (!(await askToConfirm(T('Статья'), text, T('Сохранить')))) return false;
    Object.assign(this.article, { id: '', rev: undefined, images: [] });
    return true;
  }

  /** Returns the article's id, or null if it wasn't saved. The user has then seen the reason or has cancelled. */
  async save(extra?: Partial<ArticleFields>): Promise<string | null> {
    const missingFieldText = this.getMissingFieldText();
    try {
      if (missingFieldText) toast(missingFieldText, 'err');
      else if (await this.confirmOverwrite()) return await this.saveWithRetries(extra);
    } catch (error) {
      showRequestError(error);
    }
    return null;
  }

  /**
   * Returns the article's id, which an upload needs. A new article is saved as a draft first. If its title or text is
   * missing, an error with a message for the user is thrown.
   */
  async ensureSaved(): Promise<string> {
    if (this.article.id) return this.article.id;
    if (!this.getMissingFieldText()) return this.saveWithOverlay();
    throw new Error(
      T('Сначала напишите заголовок и текст — статья сохранится черновиком, и вложения прикрепятся к ней'),
    );
  }
}
