/** What one chart knows of its drawings beyond the store: the tool in hand, the picked drawing, a gesture under way. */
import { flag } from '../../model/settings';
import type { Chart, Point } from '../../model/types';
import { getChartFont, fontPx } from '../../paint/text-size';
import { type TimePricePoint, DrawingCoordinates } from '../geometry/coordinates';
import { DrawingHistory } from '../store/undo-history';
import { drawings, findDrawing, isShownOnTimeframe } from '../store/store';
import { type Drawing, getLastPointTime, type DrawingPoints, type Sketch, type ToolId } from '../tools/drawing';
import type { DrawingHandle, TextMeasurer } from '../tools/tool';
import { isToolId } from '../tools/tools';

/** What the drawings ask of the kit that carries them. */
export interface DrawingHost {
  /** The instrument whose drawings are shown. */
  key: string;
  /** The instrument's name in alerts. */
  title: string;
  /** A press on the chart or on its toolbar: the keys go to this chart from now on. */
  activate(): void;
  /** The tool in hand is another. */
  onTool?(tool: string | null): void;
  /** The instrument's drawings have changed, on this chart or on another. */
  onChange?(): void;
  /** How many indicators are switched on. */
  studyCount(): number;
  /** Opens the catalogue of indicators. */
  openStudies(): void;
  /** A flag that hides something has changed: every chart of the page follows. */
  refreshStudies(): void;
}

export type ActiveTool = ToolId | 'erase';

/** A drawing in the making. */
export interface DrawingDraft extends Sketch {
  /** Where its first press was; for a brush, where its last point is. */
  from: Point;
  /** 2 while a channel gets its width. */
  stage: 1 | 2;
  /** The pointer has left the first press. */
  moved: boolean;
  /** It waits between two presses, and the next one sets its point. */
  armed: boolean;
}

export interface DrawingDrag {
  /** "none" holds a locked drawing, so that the chart doesn't pan. */
  kind: 'handle' | 'move' | 'none';
  id: string;
  handle?: DrawingHandle;
  from: Point;
  /** What lay under the press. A moment, not an index: older candles may arrive meanwhile. */
  under: TimePricePoint;
  /** Its points as they are shown now. They are stored at the release: no alert and no save meets a drawing on its way. */
  to: DrawingPoints | null;
}

export type StyleMenu = 'color' | 'width' | 'dash';

export class DrawingBoard {
  tool: ActiveTool | null = null;
  draft: DrawingDraft | null = null;
  /** Where a finger rests with a tool that needs one press: it is used at the release. */
  tap: Point | null = null;
  drag: DrawingDrag | null = null;
  /** The picked drawing, and the one under the mouse. */
  sel: string | null = null;
  hover: string | null = null;
  /** The open list of the floating bar. */
  pop: StyleMenu | null = null;
  lastTap: { id: string; at: number } | null = null;
  /** Set by whoever trades on the chart: the order button of a picked level, with a place on the page for its menu. */
  onOrder?: ((drawing: Drawing, x: number, y: number) => void) | null;
  readonly key: string;
  readonly history: DrawingHistory;
  /** Of a replay: the moments of the drawings that lay ahead when it began, by their ids. */
  private ahead: ReadonlyMap<string, number> = new Map();
  private reached = (): number => Infinity;

  constructor(
    readonly chart: Chart,
    readonly host: DrawingHost,
  ) {
    this.key = host.key;
    this.history = new DrawingHistory(host.key);
  }

  /** Null while the chart has no candles. */
  view(): DrawingCoordinates | null {
    return this.chart.layout && new DrawingCoordinates(this.chart, this.chart.layout);
  }

  getTextMeasurer(): TextMeasurer {
    const widthOf = (text: string, size: number): number => {
      const ctx = this.chart.canvas.getContext('2d');
      if (!ctx) return 0;
      ctx.save();
      ctx.font = getChartFont(600, size);
      const { width } = ctx.measureText(text);
      ctx.restore();
      return width;
    };
    return { size: fontPx(), widthOf };
  }

  /**
   * A replay begins, and tells how far its candles reach; without it, the present is back. What was drawn on later candles
   * waits for them, since it would tell where the price goes. What is drawn from now on may point as far as it likes.
   */
  replay(reached = (): number => Infinity): void {
    this.reached = reached;
    const moments = drawings(this.key).map((drawing) => [drawing.id, getLastPointTime(drawing)] as const);
    this.ahead = new Map(moments.filter(([, moment]) => moment >= reached()));
    if (this.sel && this.ahead.has(this.sel)) this.select(null);
  }

  /** The drawings of this timeframe, a dragged one where it is now. */
  visible(): Drawing[] {
    const { drag } = this;
    const reached = this.reached();
    return drawings(this.key)
      .filter(({ id }) => (this.ahead.get(id) ?? -Infinity) < reached)
      .filter((drawing) => isShownOnTimeframe(drawing, this.chart.data?.tfMs))
      .map((drawing) => (drawing.id === drag?.id ? { ...drawing, ...drag.to } : drawing));
  }

  find(id: string | null): Drawing | null {
    return findDrawing(this.key, id);
  }

  selected(): Drawing | null {
    return this.find(this.sel);
  }

  locked(drawing: Drawing): boolean {
    return Boolean(drawing.lock) || flag('lock');
  }

  /** The controls and the picture follow what has changed. */
  show(): void {
    this.chart.draw();
  }

  /** Tells of the tool in hand. */
  protected notifyToolChange(): void {
    this.host.onTool?.(this.tool);
  }

  select(id: string | null): void {
    if (id === this.sel) return;
    this.sel = id;
    this.pop = null;
    this.show();
  }

  /** The tool that is in hand already is put down. */
  setTool(id: string | null): void {
    this.tool = id !== this.tool && (id === 'erase' || isToolId(id)) ? id : null;
    this.cancelGesture();
    if (this.tool) this.select(null);
    this.notifyToolChange();
    this.show();
  }

  /** A dragged drawing is where it was. */
  cancelGesture(): void {
    this.draft = null;
    this.tap = null;
    this.drag = null;
  }

  /** One step back: the gesture, else the tool, else the pick. False when there was none of them. */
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
