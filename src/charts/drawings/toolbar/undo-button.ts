/**
 * An undo button for touch screens, which have no Ctrl+Z. If there is a change to undo, the button is visible while a
 * drawing is selected, and for a while after each change.
 */
import { T } from '../../../foundation/i18n';
import { native } from '../../../foundation/native';
import { html } from '../../../foundation/text/markup';
import { createElementFromMarkup, vibrate } from '../../../foundation/ui/elements';
import type { DrawingEditor } from '../edits/drawing-editor';
import { undoOrRedoOrShowHint } from '../edits/edit-drawings';
import { renderToolIcon } from '../sheets/drawing-icons';
import './selected-drawing-toolbar.css';

/**
 * How long the button stays visible after a change when no drawing is selected, in milliseconds.
 */
const VISIBLE_MS = 15_000;

function isTouchDevice(): boolean {
  // The media query checks the primary pointer. The native app counts as a touch device unless it
  // is the desktop one.
  return matchMedia('(pointer: coarse)').matches || (native.available && !native.desktop);
}

export class UndoButton {
  private element: HTMLElement | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly editor: DrawingEditor) {}

  sync(): void {
    const { sel, history } = this.editor;
    // The time left since the last change: 11,000 after 4 seconds, and negative after more than
    // 15.
    const left = history.undoAt + VISIBLE_MS - Date.now();
    // A selected drawing keeps the button visible after the time has run out, but an empty undo
    // history removes it in any case.
    if (history.undo.length === 0 || (!sel && left <= 0) || !isTouchDevice()) return this.remove();
    this.element ??= this.createElement();
    clearTimeout(this.timer);
    // Checks again half a second after the time runs out, when `left` is below zero. If a drawing
    // is still selected then, the button stays and no new timer starts.
    if (left > 0) this.timer = setTimeout(() => this.sync(), left + 500);
  }

  remove(): void {
    // A pending timer would otherwise call `sync` after the removal and could bring the button
    // back.
    clearTimeout(this.timer);
    this.element?.remove();
    this.element = null;
  }

  private createElement(): HTMLElement {
    const label = T('Отменить последнее изменение');
    const element = createElementFromMarkup(
      html`<button type="button" class="ck-undo" aria-label="${label}">${renderToolIcon('undo')}${T('Назад')}</button>`,
    );
    element.addEventListener('click', (event) => {
      event.stopPropagation();
      vibrate();
      undoOrRedoOrShowHint(this.editor, 'undo');
    });
    this.editor.chart.el.append(element);
    return element;
  }
}
