/**
 * The drawings of one chart. The chart's plugin for indicators and drawings creates one layer and forwards painting,
 * pointer events and keys to it.
 */
import { on } from '../../foundation/bus';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import type { Chart, ValueFormatter, ChartLayout, Point } from '../model/types';
import { addHorizontalLineWithAlert, getEnabledDrawingAlert, toggleDrawingAlert } from './edits/drawing-alerts';
import { DrawingEditor, type DrawingEditorHost } from './edits/drawing-editor';
import {
  addDrawing,
  addHorizontalLine,
  removeAllDrawings,
  duplicateDrawing,
  pasteDrawing,
  removeDrawing,
  applyDrawingPatch,
  undoOrRedo,
  applyDrawingPatchIfValid,
} from './edits/edit-drawings';
import { handleDrawingKey } from './gestures/keyboard-shortcuts';
import {
  handleDoubleClick,
  updateHoverAndGetCursor,
  handlePointerMove,
  handlePointerDown,
  handlePointerUp,
  handleRightClick,
  stopDrawingGestureOnPinch,
} from './gestures/pointer-events';
import { paintDrawings } from './paint/paint-drawings';
import {
  getDrawingPriceScaleLabels,
  paintFittingPriceScaleLabels,
  type PriceScaleLabel,
} from './paint/price-scale-labels';
import { type LevelAlertOptions, openLevelAlertSheet } from './sheets/level-alert-sheet';
import { openDrawingSettings } from './sheets/drawing-settings-sheet';
import { onDrawingsChange } from './store/drawing-store';
import { SelectedDrawingToolbar } from './toolbar/selected-drawing-toolbar';
import { DrawingToolbar, type DrawingToolbarOptions } from './toolbar/toolbar';
import { UndoButton } from './toolbar/undo-button';
import type { Drawing, DrawingPatch, DrawingSketch } from './tools/drawing';

export type { DrawingEditorHost, LevelAlertOptions, PriceScaleLabel, DrawingToolbarOptions };

export class DrawingLayer extends DrawingEditor {
  private readonly selectedDrawingToolbar = new SelectedDrawingToolbar(this);
  private readonly undoButton = new UndoButton(this);
  private drawingToolbar: DrawingToolbar | null = null;
  private readonly unsubscribers = [
    onDrawingsChange(this.key, () => {
      this.show();
      this.host.onChange?.();
    }),
    on('alerts:changed', () => this.show()),
  ];

  override show(): void {
    if (this.chart.dead) return;
    if (!this.selected()) this.sel = this.pop = null;
    this.selectedDrawingToolbar.sync();
    this.undoButton.sync();
    this.syncBar();
    super.show();
  }

  protected override notifyToolChange(): void {
    this.drawingToolbar?.handleToolChange();
    super.notifyToolChange();
  }

  /** Paints the drawings over the candles and the indicators of the price plot. */
  paint(ctx: CanvasRenderingContext2D, layout: ChartLayout): void {
    // The selected drawing may no longer exist, for example after a backup or the cloud copy has replaced the diary.
    if (this.sel && !this.selected()) this.show();
    paintDrawings(this, ctx, layout);
    this.selectedDrawingToolbar.place();
  }

  /**
   * Paints the coloured labels of the indicators and drawings on the price scale. A label that would overlap another is
   * left out; those of the indicators take precedence. Returns the vertical centres of the painted labels.
   */
  drawAxis(
    ctx: CanvasRenderingContext2D,
    layout: ChartLayout,
    formatValue: ValueFormatter,
    studyLabels: readonly PriceScaleLabel[],
  ): number[] {
    return paintFittingPriceScaleLabels(ctx, layout, formatValue, [
      ...studyLabels,
      ...getDrawingPriceScaleLabels(this, layout),
    ]);
  }

  onDown = (point: Point, how?: { touch?: boolean }): boolean => handlePointerDown(this, point, how?.touch === true);
  onMove = (point: Point): void => handlePointerMove(this, point);
  onUp = (point: Point): void => handlePointerUp(this, point);
  onCancel = (point: Point): void => handlePointerUp(this, point, true);
  onPinch = (point: Point): void => stopDrawingGestureOnPinch(this, point);
  onHover = (point: Point | null): string | null => updateHoverAndGetCursor(this, point);
  /**
   * Opens the settings of the drawing at this position. Returns false if there is none; the chart then looks for an
   * indicator there.
   */
  onDbl = (point: Point): boolean => handleDoubleClick(this, point);
  onContext = (point: Point): boolean => handleRightClick(this, point);
  /**
   * Runs the shortcut of a key that was pressed anywhere on the page while this chart is the active one. Returns
   * whether there was one.
   */
  onKey = (event: KeyboardEvent): boolean => handleDrawingKey(this, event);

  add = (sketch: DrawingSketch): Drawing => addDrawing(this, sketch);
  addLine = (price: number): Drawing | null => addHorizontalLine(this, price);
  remove = (id: string): void => removeDrawing(this, id);
  clear = (): void => removeAllDrawings(this);
  paste = (drawing: Drawing | null): Drawing | null => pasteDrawing(this, drawing);
  duplicate = (id: string): void => duplicateDrawing(this, id);
  restyle = (id: string, patch: DrawingPatch): void => applyDrawingPatch(this, id, patch);
  updateDrawing = (id: string, patch: DrawingPatch): boolean => applyDrawingPatchIfValid(this, id, patch);
  undoLast = (): boolean => undoOrRedo(this, 'undo');
  redoLast = (): boolean => undoOrRedo(this, 'redo');
  editDrawing = (id: string): Sheet | null => openDrawingSettings(this, id);

  alertOf = (id: string): object | null => getEnabledDrawingAlert(this, id);
  toggleAlert = (id: string): void => toggleDrawingAlert(this, id);
  addLevelAlert = (price: number): Drawing | null => addHorizontalLineWithAlert(this, price);
  levelAlertSheet = (fmt: ValueFormatter | null, options?: LevelAlertOptions): Sheet | null =>
    openLevelAlertSheet(this, fmt, options);

  /**
   * Creates the toolbar with the drawing tools. The caller must add it to the page. Only the toolbar that was created
   * last is updated.
   */
  toolbar(options: DrawingToolbarOptions = {}): HTMLElement {
    this.drawingToolbar = new DrawingToolbar(this, options);
    return this.drawingToolbar.element;
  }

  syncBar(): void {
    this.drawingToolbar?.sync();
  }

  destroy(): void {
    for (const stop of this.unsubscribers) stop();
    this.cancelGesture();
    this.drawingToolbar?.closeMenu();
    this.selectedDrawingToolbar.remove();
    this.undoButton.remove();
  }
}

export function createDrawingLayer(chart: Chart, host: DrawingEditorHost): DrawingLayer {
  return new DrawingLayer(chart, host);
}
