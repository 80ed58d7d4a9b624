/**
 * The drawings of one chart: the chart's kit creates one layer and forwards painting, pointer events and keys to it.
 */
import { on } from '../../foundation/bus';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import type { Chart, ValueFormatter, ChartLayout, Point } from '../model/types';
import { addLevelAlert, alertOf, toggleAlert } from './edits/alerts';
import { DrawingBoard, type DrawingHost } from './edits/drawing-board';
import { add, addLine, clear, duplicate, paste, remove, restyle, undoOrRedo, updateDrawing } from './edits/edits';
import { onKey } from './gestures/keys';
import { handleDoubleClick, hover, move, press, release, handleRightClick, cancelPress } from './gestures/pointer';
import { paintDrawings } from './paint/drawings';
import { getDrawingTags, paintScaleTags, type ScaleTag } from './paint/scale-tags';
import { type LevelAlertOptions, levelAlertSheet } from './sheets/level-alert-sheet';
import { editDrawing } from './sheets/settings-sheet';
import { onDrawingsChange } from './store/store';
import { FloatingBar } from './toolbar/floating-bar';
import { DrawingToolbar, type DrawingToolbarOptions } from './toolbar/toolbar';
import { UndoButton } from './toolbar/undo-button';
import type { Drawing, DrawingPatch, Sketch } from './tools/drawing';

export type { DrawingHost, LevelAlertOptions, ScaleTag, DrawingToolbarOptions };

export class DrawingLayer extends DrawingBoard {
  private readonly floatingBar = new FloatingBar(this);
  private readonly undoPill = new UndoButton(this);
  private bar: DrawingToolbar | null = null;
  private readonly listening = [
    onDrawingsChange(this.key, () => {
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

  protected override notifyToolChange(): void {
    this.bar?.toolTaken();
    super.notifyToolChange();
  }

  /** Paints the drawings over everything else on the price plot. */
  paint(ctx: CanvasRenderingContext2D, layout: ChartLayout): void {
    // A backup or the cloud copy may have replaced the diary, and the selected drawing is gone.
    if (this.sel && !this.selected()) this.show();
    paintDrawings(this, ctx, layout);
    this.floatingBar.place();
  }

  /**
   * Paints the coloured labels on the price scale: first those of the indicators, then those of drawings where there is
   * room. Returns the vertical centres of the labels.
   */
  drawAxis(
    ctx: CanvasRenderingContext2D,
    layout: ChartLayout,
    label: ValueFormatter,
    studies: readonly ScaleTag[],
  ): number[] {
    return paintScaleTags(ctx, layout, label, [...studies, ...getDrawingTags(this, layout)]);
  }

  onDown = (point: Point, how?: { touch?: boolean }): boolean => press(this, point, how?.touch === true);
  onMove = (point: Point): void => move(this, point);
  onUp = (point: Point): void => release(this, point);
  onCancel = (point: Point): void => release(this, point, true);
  onPinch = (point: Point): void => cancelPress(this, point);
  onHover = (point: Point | null): string | null => hover(this, point);
  /** Returns false if no drawing is there; the double click then opens an indicator's settings. */
  onDbl = (point: Point): boolean => handleDoubleClick(this, point);
  onContext = (point: Point): boolean => handleRightClick(this, point);
  /** Handles a key that was pressed anywhere on the page while this chart is the active one. */
  onKey = (event: KeyboardEvent): boolean => onKey(this, event);

  add = (sketch: Sketch): Drawing => add(this, sketch);
  addLine = (price: number): Drawing | null => addLine(this, price);
  remove = (id: string): void => remove(this, id);
  clear = (): void => clear(this);
  paste = (drawing: Drawing | null): Drawing | null => paste(this, drawing);
  duplicate = (id: string): void => duplicate(this, id);
  restyle = (id: string, patch: DrawingPatch): void => restyle(this, id, patch);
  updateDrawing = (id: string, patch: DrawingPatch): boolean => updateDrawing(this, id, patch);
  undoLast = (): boolean => undoOrRedo(this, 'undo');
  redoLast = (): boolean => undoOrRedo(this, 'redo');
  editDrawing = (id: string): Sheet | null => editDrawing(this, id);

  alertOf = (id: string): object | null => alertOf(this, id);
  toggleAlert = (id: string): void => toggleAlert(this, id);
  addLevelAlert = (price: number): Drawing | null => addLevelAlert(this, price);
  levelAlertSheet = (fmt: ValueFormatter | null, options?: LevelAlertOptions): Sheet | null =>
    levelAlertSheet(this, fmt, options);

  /** Creates the toolbar, which the caller adds to the page. Only the toolbar that was created last is updated. */
  toolbar(options: DrawingToolbarOptions = {}): HTMLElement {
    this.bar = new DrawingToolbar(this, options);
    return this.bar.element;
  }

  syncBar(): void {
    this.bar?.sync();
  }

  destroy(): void {
    for (const stop of this.listening) stop();
    this.cancelGesture();
    this.bar?.closeList();
    this.floatingBar.remove();
    this.undoPill.remove();
  }
}

export function createDrawingLayer(chart: Chart, host: DrawingHost): DrawingLayer {
  return new DrawingLayer(chart, host);
}
