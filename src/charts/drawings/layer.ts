/**
 * The drawings of one chart, as its kit sees them: the kit makes one layer and hands it the hooks of painting, the
 * pointer and the keys. The work is in the rooms beside this file.
 */
import { on } from '../../foundation/bus';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import type { Chart, Format, Layout, Point } from '../model/types';
import { addLevelAlert, alertOf, toggleAlert } from './edits/alerts';
import { Board, type DrawingHost } from './edits/board';
import { add, addLine, clear, duplicate, paste, remove, restyle, undoOrRedo, updateDrawing } from './edits/edits';
import { onKey } from './gestures/keys';
import { doubleClick, hover, move, press, release, rightClick, takeBack } from './gestures/pointer';
import { paintDrawings } from './paint/drawings';
import { drawingTags, paintTags, type ScaleTag } from './paint/scale-tags';
import { type LevelAlertOptions, levelAlertSheet } from './sheets/level-alert-sheet';
import { editDrawing } from './sheets/settings-sheet';
import { onDrawings } from './store/store';
import { FloatingBar } from './toolbar/floating-bar';
import { Toolbar, type ToolbarOptions } from './toolbar/toolbar';
import { UndoPill } from './toolbar/undo-pill';
import type { Drawing, Patch, Sketch } from './tools/drawing';

export type { DrawingHost, LevelAlertOptions, ScaleTag, ToolbarOptions };

export class DrawingLayer extends Board {
  private readonly floatingBar = new FloatingBar(this);
  private readonly undoPill = new UndoPill(this);
  private bar: Toolbar | null = null;
  private readonly listening = [
    onDrawings(this.key, () => {
      this.show();
      this.host.onChange?.();
    }),
    on('alerts:changed', () => this.show()),
  ];

  override show(): void {
    if (this.chart.dead) return;
    if (!this.selected()) this.sel = this.pop = null;
    this.floatingBar.sync();
    this.undoPill.sync();
    this.syncBar();
    super.show();
  }

  protected override toolTaken(): void {
    this.bar?.toolTaken();
    super.toolTaken();
  }

  /** Last in the kit's `drawPrice`. */
  paint(ctx: CanvasRenderingContext2D, layout: Layout): void {
    // The whole diary may have been replaced, by a backup or by the cloud's copy.
    if (this.sel && !this.selected()) this.show();
    paintDrawings(this, ctx, layout);
    this.floatingBar.place();
  }

  /** All tags of the scale: the indicators' last values come first and keep their places. */
  drawAxis(ctx: CanvasRenderingContext2D, layout: Layout, label: Format, studies: readonly ScaleTag[]): number[] {
    return paintTags(ctx, layout, label, [...studies, ...drawingTags(this, layout)]);
  }

  onDown = (point: Point, how?: { touch?: boolean }): boolean => press(this, point, how?.touch === true);
  onMove = (point: Point): void => move(this, point);
  onUp = (point: Point): void => release(this, point);
  onCancel = (point: Point): void => release(this, point, true);
  onPinch = (point: Point): void => takeBack(this, point);
  onHover = (point: Point | null): string | null => hover(this, point);
  /** False when no drawing is there: an indicator may take it. */
  onDbl = (point: Point): boolean => doubleClick(this, point);
  onContext = (point: Point): boolean => rightClick(this, point);
  /** For the active kit's layer, with any key of the page. */
  onKey = (event: KeyboardEvent): boolean => onKey(this, event);

  add = (sketch: Sketch): Drawing => add(this, sketch);
  addLine = (price: number): Drawing | null => addLine(this, price);
  remove = (id: string): void => remove(this, id);
  clear = (): void => clear(this);
  paste = (drawing: Drawing | null): Drawing | null => paste(this, drawing);
  duplicate = (id: string): void => duplicate(this, id);
  restyle = (id: string, patch: Patch): void => restyle(this, id, patch);
  updateDrawing = (id: string, patch: Patch): boolean => updateDrawing(this, id, patch);
  undoLast = (): boolean => undoOrRedo(this, 'undo');
  redoLast = (): boolean => undoOrRedo(this, 'redo');
  editDrawing = (id: string): Sheet | null => editDrawing(this, id);

  alertOf = (id: string): object | null => alertOf(this, id);
  toggleAlert = (id: string): void => toggleAlert(this, id);
  addLevelAlert = (price: number): Drawing | null => addLevelAlert(this, price);
  levelAlertSheet = (fmt: Format | null, options?: LevelAlertOptions): Sheet | null =>
    levelAlertSheet(this, fmt, options);

  /** For the host to place. Only the one made last is kept up to date. */
  toolbar(options: ToolbarOptions = {}): HTMLElement {
    this.bar = new Toolbar(this, options);
    return this.bar.element;
  }

  syncBar(): void {
    this.bar?.sync();
  }

  destroy(): void {
    for (const stop of this.listening) stop();
    this.dropGesture();
    this.bar?.closeList();
    this.floatingBar.remove();
    this.undoPill.remove();
  }
}

export function drawingLayer(chart: Chart, host: DrawingHost): DrawingLayer {
  return new DrawingLayer(chart, host);
}
