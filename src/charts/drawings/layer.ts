/**
 * The drawings of one chart: the tool in hand, the picked drawing, the undo history, the floating bar and the toolbar.
 * The kit makes one layer for its chart and hands it the hooks below. The tool flags are in `store/flags.ts`.
 */
import type { Chart, Format, Layout, Point } from '../model/types';

/** What the layer asks of the kit that carries it. */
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

/** A price on the scale, in a colour. */
export interface ScaleTag {
  v: number;
  color: string;
}

export interface ToolbarOptions {
  /** A column of groups for a computer, in place of the row of all tools. */
  vertical?: boolean;
  /** False: no button for the indicators. */
  studies?: boolean;
  onTool?(tool: string | null): void;
  onFlag?(name: string): void;
}

export interface DrawingLayer {
  readonly tool: string | null;
  readonly draft: object | null;
  /** Last in the kit's `drawPrice`. */
  paint(ctx: CanvasRenderingContext2D, layout: Layout): void;
  /** All tags of the scale: the indicators' last values come first and keep their places. */
  drawAxis(ctx: CanvasRenderingContext2D, layout: Layout, label: Format, studies: readonly ScaleTag[]): void;
  onDown(point: Point, how?: { touch?: boolean }): boolean;
  onMove(point: Point): void;
  onUp(point: Point): void;
  onCancel(point: Point): void;
  onHover(point: Point | null): string | null;
  /** False when no drawing is there: an indicator may take it. */
  onDbl(point: Point): boolean;
  onContext(point: Point): boolean;
  /** For the active kit's layer, with any key of the page: fields and sheets are looked after here. */
  onKey(event: KeyboardEvent): boolean;
  toolbar(options?: ToolbarOptions): HTMLElement;
  /** Brings the toolbar up to date, when there is one. */
  syncBar(): void;
  destroy(): void;
}

export function drawingLayer(_chart: Chart, _host: DrawingHost): DrawingLayer {
  return {
    tool: null,
    draft: null,
    paint() {},
    drawAxis() {},
    onDown: () => false,
    onMove() {},
    onUp() {},
    onCancel() {},
    onHover: () => null,
    onDbl: () => false,
    onContext: () => false,
    onKey: () => false,
    toolbar: () => document.createElement('div'),
    syncBar() {},
    destroy() {},
  };
}
