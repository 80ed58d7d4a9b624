/**
 * The toolbar of the drawing tools: a column of tool groups in the chart tabs on a computer, and a row of all tools on
 * full-screen charts.
 */
import { saveDiaryLater } from '../../../app/save';
import { T } from '../../../foundation/i18n';
import { html } from '../../../foundation/text/markup';
import { createElementFromMarkup, vibrate } from '../../../foundation/ui/elements';
import { closePopover } from '../../../foundation/ui/menus/popover';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';
import { askToConfirm } from '../../../foundation/ui/sheets/dialogs';
import { showHintToast, toast } from '../../../foundation/ui/toasts';
import { isDrawingToolbarOptionOn, setDrawingToolbarOption } from '../../model/chart-settings';
import type { DrawingEditor, ActiveTool } from '../edits/drawing-editor';
import { removeAllDrawings, undoOrRedoOrShowHint } from '../edits/edit-drawings';
import { listDrawings } from '../store/drawing-store';
import { DRAWING_TOOLS } from '../tools/drawing-tools';
import { rememberLastUsedTool, TOOL_GROUPS } from './tool-groups';
import { openToolGroupMenu, openVisibilityMenu } from './toolbar-menus';
import { renderDrawingToolbar } from './toolbar-markup';
import './toolbar.css';

export interface DrawingToolbarOptions {
  /**
   * Whether the toolbar is a column of tool groups, as in the chart tabs on a computer, instead of a row of all tools.
   */
  vertical?: boolean;
  /** Whether the toolbar has the button that opens the list of indicators. True by default. */
  studies?: boolean;
  onTool?(tool: string | null): void;
  onFlag?(name: string): void;
}

function getToolHint(tool: ActiveTool): string {
  if (tool === 'erase') return T('Нажмите на рисунок, чтобы стереть его');
  if (tool === 'text') return T('Нажмите на график — там встанет подпись');
  const { pts } = DRAWING_TOOLS[tool];
  if (pts === 1) return T('Нажмите на график — там встанет уровень');
  if (pts === 3) return T('Проведите линию, затем отметьте ширину канала');
  return pts === 'path' ? T('Рисуйте пальцем по графику') : T('Проведите пальцем по графику');
}

async function confirmAndRemoveAll(editor: DrawingEditor): Promise<void> {
  if (listDrawings(editor.key).length === 0) return toast(T('На графике нет рисунков'));
  const text = T('Линии, уровни и фигуры этого актива пропадут со всех его графиков.');
  if (await askToConfirm(T('Удалить все рисунки?'), text, T('Удалить'), true)) removeAllDrawings(editor);
}

export class DrawingToolbar {
  readonly element: HTMLElement;
  private readonly vertical: boolean;

  constructor(
    private readonly editor: DrawingEditor,
    private readonly options: DrawingToolbarOptions,
  ) {
    this.vertical = options.vertical === true;
    this.element = createElementFromMarkup(html`<div class="ck-bar ${this.vertical && 'ck-vert'}"></div>`);
    this.element.addEventListener('click', ({ target }) => this.handleClick(target as Element));
    this.element.addEventListener('contextmenu', (event) => {
      if (this.openGroupMenu(event.target as Element)) event.preventDefault();
    });
    // The toolbar may be wider than the chart, and most mice have no horizontal wheel. The vertical wheel therefore
    // scrolls it sideways.
    this.element.addEventListener('wheel', ({ deltaY }) => this.element.scrollBy(deltaY, 0), { passive: true });
    this.sync();
  }

  sync(): void {
    reconcileHtml(this.element, renderDrawingToolbar(this.editor, this.vertical, this.options.studies !== false));
  }

  handleToolChange(): void {
    const { tool } = this.editor;
    if (this.vertical) rememberLastUsedTool(tool);
    this.sync();
    this.options.onTool?.(tool);
    if (tool && !this.vertical) showHintToast(getToolHint(tool));
  }

  /** Closes the open menu of this toolbar. Returns false if none was open. */
  closeMenu(): boolean {
    return this.element.querySelector('.open') !== null && closePopover();
  }

  private openGroupMenu(inside: Element): boolean {
    const anchor = inside.closest<HTMLElement>('[data-ckg]');
    const group = TOOL_GROUPS.find(({ id }) => id === anchor?.dataset['ckg']);
    if (!anchor || !group) return false;
    openToolGroupMenu(anchor, group, this.editor.tool, (tool) => {
      this.editor.host.activate();
      if (tool !== this.editor.tool) this.editor.setTool(tool);
      saveDiaryLater();
    });
    return true;
  }

  private handleClick(target: Element): void {
    if (target.closest('[data-ckmore]')) {
      if (!this.closeMenu()) this.openGroupMenu(target);
      return;
    }
    const button = target.closest<HTMLElement>('[data-ck]');
    const id = button?.dataset['ck'];
    if (!button || !id) return;
    const { editor } = this;
    editor.host.activate();
    vibrate();
    if (id === 'hide') return openVisibilityMenu(button, this.vertical, () => this.handleVisibilityChange());
    closePopover();
    if (id === 'studies') editor.host.openStudies();
    else if (id === 'clear') void confirmAndRemoveAll(editor);
    else if (id === 'undo') undoOrRedoOrShowHint(editor, 'undo');
    else if (id === 'magnet' || id === 'keep' || id === 'lock') {
      setDrawingToolbarOption(id, !isDrawingToolbarOptionOn(id));
      editor.show();
      this.options.onFlag?.(id);
    } else editor.setTool(id);
  }

  private handleVisibilityChange(): void {
    if (isDrawingToolbarOptionOn('hide')) this.editor.select(null);
    this.editor.host.refreshStudies();
    this.editor.show();
    this.options.onFlag?.('hide');
  }
}
