/** An undo button for touch screens, which have no Ctrl+Z. It is visible for a while after each change. */
import { T } from '../../../foundation/i18n';
import { native } from '../../../foundation/native';
import { html } from '../../../foundation/text/markup';
import { el, haptic } from '../../../foundation/ui/elements';
import type { DrawingBoard } from '../edits/drawing-board';
import { undoOrRedoWithHint } from '../edits/edit-drawings';
import { renderToolIcon } from '../sheets/drawing-icons';
import './floating-bar.css';

const VISIBLE_MS = 15_000;

function isTouchDevice(): boolean {
  return matchMedia('(pointer: coarse)').matches || (native.available && !native.desktop);
}

export class UndoButton {
  private element: HTMLElement | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly board: DrawingBoard) {}

  sync(): void {
    const { sel, history } = this.board;
    const left = history.undoAt + VISIBLE_MS - Date.now();
    if (history.undo.length === 0 || (!sel && left <= 0) || !isTouchDevice()) return this.remove();
    this.element ??= this.createElement();
    clearTimeout(this.timer);
    if (left > 0) this.timer = setTimeout(() => this.sync(), left + 500);
  }

  remove(): void {
    clearTimeout(this.timer);
    this.element?.remove();
    this.element = null;
  }

  private createElement(): HTMLElement {
    const label = T('Отменить последнее изменение');
    const element = el(
      html`<button type="button" class="ck-undo" aria-label="${label}">${renderToolIcon('undo')}${T('Назад')}</button>`,
    );
    element.addEventListener('click', (event) => {
      event.stopPropagation();
      haptic();
      undoOrRedoWithHint(this.board, 'undo');
    });
    this.board.chart.el.append(element);
    return element;
  }
}
