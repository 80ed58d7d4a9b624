/** An undo button for touch screens, which have no Ctrl+Z. It is visible for a while after each change. */
import { T } from '../../../foundation/i18n';
import { native } from '../../../foundation/native';
import { html } from '../../../foundation/text/markup';
import { el, haptic } from '../../../foundation/ui/elements';
import type { DrawingBoard } from '../edits/drawing-board';
import { undoOrRedoWithHint } from '../edits/edits';
import { renderToolIcon } from '../sheets/icons';
import './floating-bar.css';

const STAYS_MS = 15_000;

function byTouch(): boolean {
  return matchMedia('(pointer: coarse)').matches || (native.available && !native.desktop);
}

export class UndoButton {
  private element: HTMLElement | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly board: DrawingBoard) {}

  sync(): void {
    const { sel, history } = this.board;
    const left = history.undoAt + STAYS_MS - Date.now();
    if (history.undo.length === 0 || (!sel && left <= 0) || !byTouch()) return this.remove();
    this.element ??= this.make();
    clearTimeout(this.timer);
    if (left > 0) this.timer = setTimeout(() => this.sync(), left + 500);
  }

  remove(): void {
    clearTimeout(this.timer);
    this.element?.remove();
    this.element = null;
  }

  private make(): HTMLElement {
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
