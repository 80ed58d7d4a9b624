/** An article under the editor's hand: its record, where the writer stands in it, and its way to the server. */
import { isServerUnreachable } from '../../../account/client/requests';
import { showRequestError } from '../../../account/client/show-request-error';
import { getRequestErrorCode, type ServerError } from '../../../account/server-error';
import { T } from '../../../foundation/i18n';
import { insertSnippet, type MarkdownSnippet } from '../../markdown/snippets';
import type { ArticleFields, LibraryArticle, LibraryAttachment } from '../../rules/articles';
import { get, save } from '../client';
import { createEmptyArticle, type ArticleDraft } from '../navigation';
import { pickEditableFields, UnsavedArticleStore } from './unsaved';
import { withLoadingOverlay } from '../../../foundation/ui/loading-overlay';
import { toast } from '../../../foundation/ui/toasts';
import { askToConfirm } from '../../../foundation/ui/sheets/dialogs';

/** A draft isn't there for somebody whose session has ended: the save itself will say what is wrong. */
function orGone(error: unknown): null {
  if (getRequestErrorCode(error) === 'not_found') return null;
  throw error;
}

export class ArticleEditorModel {
  tab: 'text' | 'view' = 'text';
  /** The selected stretch of the text; at first, its end. */
  selection: readonly [from: number, to: number];
  /** As typed: the record's list knows nothing of a comma that waits for its tag. */
  typedTags = '';
  readonly unsaved: UnsavedArticleStore;
  private unheard: Partial<ArticleFields> | null = null;

  constructor(
    readonly article: ArticleDraft,
    here: () => boolean,
  ) {
    Object.assign(article, pickEditableFields(article));
    this.unsaved = new UnsavedArticleStore(article, here);
    this.selection = [article.body.length, article.body.length];
    this.typedTags = article.tags.join(', ');
  }

  type(name: string, value: string): void {
    if (name === 'title' || name === 'summary' || name === 'body') this.article[name] = value;
    if (name !== 'tags') return;
    this.typedTags = value;
    this.article.tags = value
      .split(/[,\n]/)
      .map((tag) => tag.trim().replace(/^#/, ''))
      .filter(Boolean);
  }

  get selected(): string {
    return this.article.body.slice(...this.selection);
  }

  /** In place of the selected text. */
  replace(piece: MarkdownSnippet): void {
    const { text, caret } = insertSnippet(this.article.body, ...this.selection, piece);
    this.article.body = text;
    this.selection = [caret, caret];
  }

  /** At the caret; a selected text stays. */
  insert(piece: MarkdownSnippet): void {
    this.selection = [this.selection[0], this.selection[0]];
    this.replace(piece);
  }

  /** The server answers a repeated upload with the attachment that it has. */
  attach(attachment: LibraryAttachment): void {
    const held = (this.article.images ??= []);
    if (!held.some(({ id }) => id === attachment.id)) held.push(attachment);
  }

  /** What an article can't be saved without. */
  private lack(): string | null {
    if (!this.article.title.trim()) return T('Напишите заголовок');
    return this.article.body.trim() ? null : T('Напишите текст статьи');
  }

  /** A writer whose first save got no answer types on: what was sent then, sent again, gives the article that it made. */
  private async store(fields: Partial<ArticleFields>): Promise<LibraryArticle> {
    const { article } = this;
    if (article.id) return save(article.id, { ...fields, baseRev: article.rev });
    const first = (this.unheard ??= fields);
    try {
      const made = await save(null, first);
      this.unheard = null;
      article.id = made.id;
      return first === fields ? made : await save(made.id, fields);
    } catch (error) {
      if (!isServerUnreachable(error as ServerError)) this.unheard = null;
      throw error;
    }
  }

  private async send(extra?: Partial<ArticleFields>): Promise<string> {
    const { article } = this;
    this.unsaved.sending();
    const saved = await withLoadingOverlay(() => this.store({ ...pickEditableFields(article), ...extra }));
    // The text stays as typed: the caret is a place in it.
    Object.assign(article, saved, { body: article.body });
    this.unsaved.settle();
    return saved.id;
  }

  private async sendPersistently(extra?: Partial<ArticleFields>): Promise<string | null> {
    for (;;) {
      try {
        return await this.send(extra);
      } catch (error) {
        const known = getRequestErrorCode(error) === 'conflict' || getRequestErrorCode(error) === 'not_found';
        if (!known) throw error;
        if (!(await this.mayTryAgain(error))) return null;
      }
    }
  }

  /** Back to what the server has. */
  async revert(): Promise<void> {
    const { id } = this.article;
    const saved = id ? await withLoadingOverlay(() => get(id)) : createEmptyArticle();
    Object.assign(this.article, saved, pickEditableFields(saved));
    this.typedTags = saved.tags.join(', ');
    this.unsaved.settle();
  }

  /** Another tab or another admin may have saved the article meanwhile, and the server keeps no older text. */
  private async mayReplace(): Promise<boolean> {
    const { id } = this.article;
    const now = id ? await withLoadingOverlay(() => get(id)).catch(orGone) : null;
    const follows = !now || this.unsaved.follows(now);
    const text = T('Пока вы писали, статья изменилась на сервере. Если сохранить сейчас, останется только ваш текст.');
    if (!follows && !(await askToConfirm(T('Статья'), text, T('Сохранить'), true))) return false;
    if (now) this.article.rev = now.rev;
    return true;
  }

  /** Whether another try is wanted: somebody was quicker by a moment, or has deleted the article. */
  private async mayTryAgain(error: unknown): Promise<boolean> {
    if (getRequestErrorCode(error) === 'conflict') return this.mayReplace();
    if (getRequestErrorCode(error) !== 'not_found' || !this.article.id) return false;
    const text = T('Пока вы писали, статью удалили. Сохранить её как новую?');
    if (!(await askToConfirm(T('Статья'), text, T('Сохранить')))) return false;
    Object.assign(this.article, { id: '', rev: undefined, images: [] });
    return true;
  }

  /** The article's id; null when it wasn't saved, which the writer knows. */
  async save(extra?: Partial<ArticleFields>): Promise<string | null> {
    const lack = this.lack();
    try {
      if (lack) toast(lack, 'err');
      else if (await this.mayReplace()) return await this.sendPersistently(extra);
    } catch (error) {
      showRequestError(error);
    }
    return null;
  }

  /** The id that attachments need: a new article is saved as a draft for it. */
  async ready(): Promise<string> {
    if (this.article.id) return this.article.id;
    if (!this.lack()) return this.send();
    throw new Error(
      T('Сначала напишите заголовок и текст — статья сохранится черновиком, и вложения прикрепятся к ней'),
    );
  }
}
