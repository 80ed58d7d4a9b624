/** Draws the article editor, and draws it again after changes that affect its markup, but not while the user types. */
import type { ServerError } from '../../../account/server-error';
import { setInnerHtml } from '../../../foundation/text/markup';
import { preserveFocus } from '../../../foundation/ui/focus';
import { MARKDOWN_BUTTONS } from '../../markdown/snippets';
import type { ArticleFields } from '../../rules/articles';
import { openArticlePage } from '../navigation';
import { getUploadErrorText } from './attachments';
import { renderArticleEditor } from './render-article-editor';
import type { ArticleEditorModel } from './article-editor-model';
import { toast } from '../../../foundation/ui/toasts';
import { $ } from '../../../foundation/ui/elements';

export type TextInput = HTMLInputElement | HTMLTextAreaElement;

export class ArticleEditorView {
  private host: HTMLElement | null = null;
  private textarea: HTMLTextAreaElement | null = null;

  constructor(
    readonly model: ArticleEditorModel,
    readonly isOnScreen: () => boolean,
  ) {}

  /**
   * Copies the selection of the text area into the model. This also works after the text area was removed from the
   * page, so that the selection survives when the page is drawn again.
   */
  readCaret(): void {
    if (this.textarea) this.model.selection = [this.textarea.selectionStart, this.textarea.selectionEnd];
  }

  draw(host = this.host): void {
    if (!host || !this.isOnScreen()) return;
    const { article, typedTags, selection } = this.model;
    const typed = [
      ['title', article.title],
      ['summary', article.summary],
      ['tags', typedTags],
      ['body', article.body],
    ] as const;
    const scrolled = this.textarea?.scrollTop ?? 0;
    const restoreFocus = preserveFocus('#view');
    setInnerHtml(host, renderArticleEditor(this.model));
    for (const [name, value] of typed) {
      const field = $<TextInput>(`[name="${name}"]`, host);
      if (field) field.value = value;
    }
    this.host = host;
    this.textarea = $('[name="body"]', host);
    this.textarea?.setSelectionRange(...selection);
    this.textarea?.scrollTo(0, scrolled);
    restoreFocus();
  }

  change(edit: () => unknown, successText?: string): void {
    edit();
    this.model.unsaved.save();
    this.draw();
    if (successText) toast(successText, 'ok');
  }

  insertMark(key: string): void {
    const mark = MARKDOWN_BUTTONS.find((one) => one.key === key);
    if (!mark || !this.textarea) return;
    this.textarea.focus();
    this.textarea.setSelectionRange(...this.model.selection);
    // `execCommand` inserts the text as if the user had typed it, so that the browser's undo works.
    document.execCommand('insertText', false, mark.write(this.model.selectedText));
  }

  /**
   * Waits for an upload and shows its success message or its error. The editor is also drawn again after a failure,
   * because some of the attachments may have been uploaded.
   */
  async upload(uploading: Promise<string | null>): Promise<void> {
    try {
      const successText = await uploading.finally(() => this.model.unsaved.save());
      if (!successText || !this.isOnScreen()) return;
      toast(successText, 'ok');
    } catch (error) {
      toast(getUploadErrorText(error as ServerError), 'err');
    }
    this.draw();
  }

  async saveAndLeave(successText: string, extra?: Partial<ArticleFields>): Promise<void> {
    const id = await this.model.save(extra);
    if (!id || !this.isOnScreen()) return;
    toast(successText, 'ok');
    openArticlePage(id);
  }
}
