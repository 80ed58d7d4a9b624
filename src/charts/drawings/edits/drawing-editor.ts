/**
 * The state of editing the drawings on one chart, which isn't stored: the active tool, the selected drawing, and a
 * drawing or drag in progress.
 */
import { isDrawingToolbarOptionOn } from '../../model/chart-settings';
import type { Chart, Point } from '../../model/types';
import { getChartFont, getChartFontSize } from '../../paint/chart-font';
import { type TimePricePoint, DrawingCoordinates } from '../geometry/coordinates';
import { DrawingUndoHistory } from '../store/undo-history';
import { listDrawings, findDrawing, isDrawingShownOnTimeframe } from '../store/drawing-store';
import {
  type Drawing,
  getLatestPointTime,
  type DrawingPoints,
  type DrawingSketch,
  type ToolId,
} from '../tools/drawing';
import type { DrawingHandle, TextMeasurer } from '../tools/tool';
import { isToolId } from '../tools/drawing-tools';

/** The chart's instrument, and the functions that the drawings call in other parts of the chart. */
export interface DrawingEditorHost {
  /** The key of the instrument whose drawings are shown. */
  key: string;
  /** The instrument's name in alerts. */
  title: string;
  /** Makes this chart the one that receives keyboard shortcuts. Called after a press on the chart or on its toolbar. */
  activate(): void;
  /** Called with the active drawing tool whenever it may have changed. Null means that no tool is active. */
  onTool?(tool: string | null): void;
  /** Called when the instrument's drawings have changed, on this chart or on another. */
  onChange?(): void;
  /** Returns the number of enabled indicators, which the drawing toolbar shows on its button for indicators. */
  studyCount(): number;
  /** Opens the catalogue of indicators. */
  openStudies(): void;
  /**
   * Repaints all charts that have indicators and drawings. Called after the user has hidden or shown indicators or
   * drawings with the toolbar.
   */
  refreshStudies(): void;
}

export type ActiveTool = ToolId | 'erase';

/** A drawing that the user has begun and not finished. */
export interface DrawingDraft extends DrawingSketch {
  /**
   * The position on the chart where the user began the drawing. For a brush, the position of the stroke's last point.
   */
  from: Point;
  /**
   * The stage is 1 while the user draws the first line. For a channel, stage 2 follows, in which the user sets its
   * width.
   */
  stage: 1 | 2;
  /** Whether the pointer has moved away from the point where the user first pressed. */
  moved: boolean;
  /** Whether the first point is set and the next press sets another one. */
  armed: boolean;
}

/** A selected drawing, or one of its handles, that is being dragged. */
export interface DrawingDrag {
  /**
   * What is dragged: one handle, or the whole drawing. "none" means that the drawing is locked, so neither the drawing
   * nor the chart moves.
   */
  kind: 'handle' | 'move' | 'none';
  id: string;
  handle?: DrawingHandle;
  from: Point;
  /**
   * The time and price under the pointer when the drag began. The time is stored instead of a candle's index, because
   * the index changes when older candles are loaded.
   */
  grabbedPoint: TimePricePoint;
  /**
   * The points that the drag has changed, or null until the pointer has moved. Empty for a locked drawing. The points
   * are stored only at the end of the drag, so that alerts and the stored diary never see a half-moved drawing.
   */
  movedPoints: DrawingPoints | null;
}

/** The menus in the toolbar of the selected drawing. */
export type StyleMenu = 'color' | 'width' | 'dash';

export class DrawingEditor {
  tool: ActiveTool | null = null;
  draft: DrawingDraft | null = null;
  /**
   * The position of a touch with a tool that needs only one press. The tool is used only when the finger lifts, because
   * a second finger can turn the touch into a pinch.
   */
  pendingTap: Point | null = null;
  drag: DrawingDrag | null = null;
  /** The id of the selected drawing. */
  sel: string | null = null;
  /** The id of the drawing under the mouse. */
  hover: string | null = null;
  /** The open menu of the selected drawing's toolbar. */
  pop: StyleMenu | null = null;
  lastTap: { id: string; at: number } | null = null;
  /**
   * Opens the order menu for a selected horizontal line, at a position on the page. Demo trading sets this hook while
   * it is active.
   */
  onOrder?: ((drawing: Drawing, x: number, y: number) => void) | null;
  readonly key: string;
  readonly history: DrawingUndoHistory;
  /**
   * The drawings that a replay hides, because they would reveal later prices. The map has the time at which each of
   * them appears, by the drawing's id.
   */
  private hiddenUntil: ReadonlyMap<string, number> = new Map();
  private getReplayTime = (): number => Infinity;

  constructor(
    readonly chart: Chart,
    readonly host: DrawingEditorHost,
  ) {
    this.key = host.key;
    this.history = new DrawingUndoHistory(host.key);
  }

  /**
   * Returns the converter between screen positions and prices for the chart's last frame. Returns null before the first
   * frame and while the chart has no candles.
   */
  view(): DrawingCoordinates | null {
    return this.chart.layout && new DrawingCoordinates(this.chart, this.chart.layout);
  }

  getTextMeasurer(): TextMeasurer {
    const measureWidth = (text: string, size: number): number => {
      const ctx = this.chart.canvas.getContext('2d');
      if (!ctx) return 0;
      ctx.save();
      ctx.font = getChartFont(600, size);
      const { width } = ctx.measureText(text);
      ctx.restore();
      return width;
    };
    return { size: getChartFontSize(), measureWidth };
  }

  /**
   * Hides drawings during a replay until its candles have reached them, because they would show where the price is
   * going. Drawings made during the replay stay visible. After the replay the caller must call this without an
   * argument, which shows all drawings again.
   */
  replay(getReplayTime = (): number => Infinity): void {
    this.getReplayTime = getReplayTime;
    const lastPointTimes = listDrawings(this.key).map((drawing) => [drawing.id, getLatestPointTime(drawing)] as const);
    this.hiddenUntil = new Map(lastPointTimes.filter(([, moment]) => moment >= getReplayTime()));
    if (this.sel && this.hiddenUntil.has(this.sel)) this.select(null);
  }

  /**
   * Returns the drawings that are visible on this timeframe and that no replay hides. A drawing that is being dragged
   * has its current points.
   */
  visible(): Drawing[] {
    const { drag } = this;
    const replayTime = this.getReplayTime();
    return listDrawings(this.key)
      .filter(({ id }) => (this.hiddenUntil.get(id) ?? -Infinity) < replayTime)
      .filter((drawing) => isDrawingShownOnTimeframe(drawing, this.chart.data?.tfMs))
      .map((drawing) => (drawing.id === drag?.id ? { ...drawing, ...drag.movedPoints } : drawing));
  }

  find(id: string | null): Drawing | null {
    return findDrawing(this.key, id);
  }

  selected(): Drawing | null {
    return this.find(this.sel);
  }

  locked(drawing: Drawing): boolean {
    return Boolean(drawing.lock) || isDrawingToolbarOptionOn('lock');
  }

  /** Repaints the chart. `DrawingLayer` overrides this method to update its toolbars, too. */
  show(): void {
    this.chart.draw();
  }

  protected notifyToolChange(): void {
    this.host.onTool?.(this.tool);
  }

  select(id: string | null): void {
    if (id === this.sel) return;
    this.sel = id;
    this.pop = null;
    this.show();
  }

  /** Selects a tool. The id of the active tool, an unknown id or null deselects the active tool. */
  setTool(id: string | null): void {
    this.tool = id !== this.tool && (id === 'erase' || isToolId(id)) ? id : null;
    this.cancelGesture();
    if (this.tool) this.select(null);
    this.notifyToolChange();
    this.show();
  }

  /** Cancels the drawing or drag in progress. A dragged drawing goes back to where it was. */
  cancelGesture(): void {
    this.draft = null;
    this.pendingTap = null;
    this.drag = null;
  }

  /**
   * Cancels the drawing or drag in progress. If there is none, deselects the tool; if no tool is active, deselects the
   * drawing. Returns false if there was nothing to cancel.
   */
  cancel(): boolean {
    if (this.draft ?? this.drag) {
      this.cancelGesture();
      this.show();
    } else if (this.tool) this.setTool(null);
    else if (this.sel) this.select(null);
    else return false;
    return true;
  }
}
