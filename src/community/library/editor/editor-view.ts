/** Draws the article editor and updates it after every change except typing. */
import type { ServerError } from '../../../account/server-error';
import { setInnerHtml } from '../../../foundation/text/markup';
import { preserveFocus } from '../../../foundation/ui/focus';
import { MARKS } from '../../markdown/snippets';
import type { ArticleFields } from '../../rules/articles';
import { open } from '../navigation';
import { getUploadErrorText } from './attachments';
import { form } from './form';
import type { ArticleEditorModel } from './editor-model';
import { toast } from '../../../foundation/ui/toasts';
import { $ } from '../../../foundation/ui/elements';

export type TextInput = HTMLInputElement | HTMLTextAreaElement;

export class ArticleEditorView {
  private host: HTMLElement | null = null;
  private area: HTMLTextAreaElement | null = null;

  constructor(
    readonly script: ArticleEditorModel,
    readonly here: () => boolean,
  ) {}

  /** Also works after the text area was removed from the page. */
  readCaret(): void {
    if (this.area) this.script.selection = [this.area.selectionStart, this.area.selectionEnd];
  }

  draw(host = this.host): void {
    if (!host || !this.here()) return;
    const { article, typedTags, selection } = this.script;
    const typed = [
      ['title', article.title],
      ['summary', article.summary],
      ['tags', typedTags],
      ['body', article.body],
    ] as const;
    const scrolled = this.area?.scrollTop ?? 0;
    const restoreFocus = preserveFocus('#view');
    setInnerHtml(host, form(this.script));
    for (const [name, value] of typed) {
      const field = $<TextInput>(`[name="${name}"]`, host);
      if (field) field.value = value;
    }
    this.host = host;
    this.area = $('[name="body"]', host);
    this.area?.setSelectionRange(...selection);
    this.area?.scrollTo(0, scrolled);
    restoreFocus();
  }

  change(edit: () => unknown, successText?: string): void {
    edit();
    this.script.unsaved.keep();
    this.draw();
    if (successText) toast(successText, 'ok');
  }

  mark(key: string): void {
    const mark = MARKS.find((one) => one.key === key);
    if (!mark || !this.area) return;
    this.area.focus();
    this.area.setSelectionRange(...this.script.selection);
    // Inserted as if typed, so that the browser's undo works.
    document.execCommand('insertText', false, mark.write(this.script.selected));
  }

  /** Draws the editor even after a failure, because some of the attachments may have been uploaded. */
  async upload(uploading: Promise<string | null>): Promise<void> {
    try {
      const successText = await uploading.finally(() => this.script.unsaved.keep());
      if (!successText || !this.here()) return;
      toast(successText, 'ok');
    } catch (error) {
      toast(getUploadErrorText(error as ServerError), 'err');
    }
    this.draw();
  }

  async finish(successText: string, extra?: Partial<ArticleFields>): Promise<void> {
    const id = await this.script.save(extra);
    if (!id || !this.here()) return;
    toast(successText, 'ok');
    open(id);
  }
}
