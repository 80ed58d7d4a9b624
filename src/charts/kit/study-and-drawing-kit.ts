/**
 * The indicators and drawings of a price chart. The chart calls the methods of this plugin when it paints and when the
 * pointer moves.
 */
import { saveDiaryLater } from '../../app/save';
import type { Markup } from '../../foundation/text/markup';
import { type DrawingLayer, createDrawingLayer } from '../drawings/drawing-layer';
import { startPaintFrameCache } from '../indicators/frame-cache';
import {
  getVolumeToPlotHeightRatio,
  paintStudiesInFrontOfCandles,
  paintStudiesBehindCandles,
  getStudyPriceScaleLabels,
} from '../indicators/paint/paint-price-plot-studies';
import { paintStudyPanes } from '../indicators/paint/paint-panes';
import * as panes from '../indicators/pane-layout';
import { onStudiesRefresh, refreshStudies } from '../indicators/refresh-studies';
import { openStudyCatalogue } from '../indicators/sheets/study-catalogue-sheet';
import { openStudySettings } from '../indicators/sheets/study-settings-sheet';
import { findStudyAt } from '../indicators/find-study-at';
import { getVisibleStudies, listEnabledStudies } from '../indicators/enabled-studies';
import type { ChartStudyState, StudyValues } from '../indicators/types';
import { getVisibleStudyValues } from '../indicators/study-values';
import type {
  Candle,
  Chart,
  ChartColours,
  ValueFormatter,
  StudyAndDrawingHooks,
  ChartLayout,
  Point,
} from '../model/types';
import { setChartForKeyboardShortcuts } from './active-kit';
import { updateStudyLegend } from './study-legend';
import { renderTradeAndLiquidationLegend } from './trade-and-liquidation-legend';
import { PaneControls } from './pane-controls';
import { bindStudyButtons } from './study-buttons';
import './study-and-drawing-kit.css';
import { focusStudyLabelAt } from './focus-study-name';

export interface StudyAndDrawingPluginOptions {
  /** The key of the instrument, under which its drawings, alerts and pane layout are stored. */
  key: string;
  /** The instrument's name in alerts. */
  title?: string;
  onTool?: (tool: string | null) => void;
  /** Called when the drawings or the indicators have changed. */
  onChange?: () => void;
}

type Canvas = CanvasRenderingContext2D;

export class StudyAndDrawingPlugin implements StudyAndDrawingHooks, ChartStudyState {
  readonly key: string;
  readonly title: string;
  readonly drawings: DrawingLayer;
  onTool: StudyAndDrawingPluginOptions['onTool'];
  onChange: StudyAndDrawingPluginOptions['onChange'];

  cache: ChartStudyState['cache'] = null;
  eventData: ChartStudyState['eventData'] = {};
  eventVersion = 0;
  eventRequest: ChartStudyState['eventRequest'] = null;
  readonly paneScales: ChartStudyState['paneScales'] = new Map();

  private readonly paneControls: PaneControls;
  private readonly abortController = new AbortController();

  constructor(
    readonly chart: Chart,
    { key, title = '', onTool, onChange }: StudyAndDrawingPluginOptions,
  ) {
    this.onTool = onTool;
    this.onChange = onChange;
    this.key = key;
    this.title = title;
    this.paneControls = new PaneControls(this);
    this.drawings = createDrawingLayer(chart, {
      key,
      title,
      activate: () => setChartForKeyboardShortcuts(this),
      onTool: (tool) => this.onTool?.(tool),
      onChange: () => this.onChange?.(),
      studyCount: () => listEnabledStudies().length,
      openStudies: () => openStudyCatalogue(),
      refreshStudies,
    });
    bindStudyButtons(chart.el, this.abortController.signal);
    this.abortController.signal.addEventListener(
      'abort',
      onStudiesRefresh(() => this.refresh()),
    );
  }

  destroy(): void {
    this.abortController.abort();
    this.drawings.destroy();
    this.paneControls.destroy();
  }

  private refresh(): void {
    this.cache = null;
    this.chart.render();
    this.syncBar();
    this.onChange?.();
  }

  /** Returns the ids of the indicators that are visible on this chart. */
  studies(): string[] {
    return getVisibleStudies(this.key);
  }
  panes(): string[] {
    return panes.getVisiblePaneStudyIds(this.key);
  }
  values(points: readonly Candle[]): ReadonlyMap<string, StudyValues> {
    return getVisibleStudyValues(this, points);
  }
  studyAt(point: Point): string | null {
    return findStudyAt(this, point);
  }
  openStudySettings(id: string): boolean {
    return openStudySettings(id) !== null;
  }
  onTap(point: Point): boolean {
    return focusStudyLabelAt(this.chart, point);
  }
  onDblStudy(point: Point): boolean {
    return this.openStudySettings(this.studyAt(point) ?? '');
  }

  // The methods that the chart calls for each frame.

  frameStart(): void {
    startPaintFrameCache();
  }
  eventLegend(focus: number, points: Candle[]): Markup {
    return renderTradeAndLiquidationLegend(this, focus, points);
  }
  bottomShare(): number {
    return getVolumeToPlotHeightRatio(this.key);
  }
  drawUnder(ctx: Canvas, layout: ChartLayout, points: Candle[], i0: number, i1: number): void {
    paintStudiesBehindCandles(this, { ctx, layout, points, i0, i1 });
  }
  drawPrice(ctx: Canvas, layout: ChartLayout, points: Candle[], i0: number, i1: number): void {
    paintStudiesInFrontOfCandles(this, { ctx, layout, points, i0, i1 });
    this.drawings.paint(ctx, layout);
  }
  drawPanes(ctx: Canvas, layout: ChartLayout, points: Candle[], i0: number, i1: number, colours: ChartColours): void {
    paintStudyPanes(this, { ctx, layout, points, i0, i1 }, colours);
  }
  syncPaneControls(layout: ChartLayout | null, points?: Candle[], focus?: number): void {
    this.paneControls.sync(layout, points, focus);
  }
  syncStudies(list: HTMLElement, focus: number, points: Candle[], top: number): void {
    updateStudyLegend(this, list, focus, points, top);
  }
  drawAxis(ctx: Canvas, layout: ChartLayout, formatValue: ValueFormatter): number[] {
    return this.drawings.drawAxis(ctx, layout, formatValue, getStudyPriceScaleLabels(this, layout));
  }

  paneHeight(h: number, padT?: number, padB?: number): number {
    return panes.computeIndicatorPanesHeight(this.key, h, padT, padB);
  }
  paneGeometry(layout: ChartLayout): panes.PaneGeometry[] {
    return panes.computePaneGeometry(this.key, layout);
  }
  paneAt(y: number): panes.PaneGeometry | null {
    return panes.findPaneAt(this, y);
  }
  paneCross(y: number): ReturnType<typeof panes.getPaneValueAtY> {
    return panes.getPaneValueAtY(this, y);
  }
  resizePanes(
    index: number,
    delta: number,
    base?: panes.PaneResizeStart | null,
    saved = false,
  ): panes.PaneLayout | null {
    return panes.resizePanes(this, index, delta, base, saved);
  }
  scalePaneY(y: number, delta: number, saved: boolean): void {
    panes.scalePaneValues(this, y, delta, saved);
  }
  resetPaneScale(y: number): void {
    panes.resetPaneScale(this, y);
  }
  resetPaneLayout(): void {
    panes.setPaneLayout(this, {}, true);
  }
  savePaneLayout(): void {
    saveDiaryLater();
  }

  // Pointer events on the price plot are forwarded to the drawings.

  get tool(): string | null {
    return this.drawings.tool;
  }
  get draft(): object | null {
    return this.drawings.draft;
  }
  onDown(point: Point, how?: { touch?: boolean }): boolean {
    return this.drawings.onDown(point, how);
  }
  onMove(point: Point): void {
    this.drawings.onMove(point);
  }
  onUp(point: Point): void {
    this.drawings.onUp(point);
  }
  onCancel(point: Point): void {
    this.drawings.onCancel(point);
  }
  onPinch(point: Point): void {
    this.drawings.onPinch(point);
  }
  onHover(point: Point | null): string | null {
    return this.drawings.onHover(point);
  }
  onContext(point: Point): boolean {
    return this.drawings.onContext(point);
  }
  onDbl(point: Point): boolean {
    return this.drawings.onDbl(point) || this.onDblStudy(point);
  }
  syncBar(): void {
    this.drawings.syncBar();
  }

  // These members are for demo trading on the chart, whose orders can follow drawn horizontal lines.

  get drag(): DrawingLayer['drag'] {
    return this.drawings.drag;
  }
  set onOrder(hook: DrawingLayer['onOrder']) {
    this.drawings.onOrder = hook;
  }
  get onOrder(): DrawingLayer['onOrder'] {
    return this.drawings.onOrder;
  }
  readonly addLine: DrawingLayer['addLine'] = (price) => this.drawings.addLine(price);
  readonly updateDrawing: DrawingLayer['updateDrawing'] = (id, patch) => this.drawings.updateDrawing(id, patch);
}

/** Adds indicators and drawings to a price chart and makes it the one that receives keyboard shortcuts. */
export function addStudiesAndDrawings(chart: Chart, options: StudyAndDrawingPluginOptions): StudyAndDrawingPlugin {
  const kit = new StudyAndDrawingPlugin(chart, options);
  chart.kit = kit;
  setChartForKeyboardShortcuts(kit);
  chart.draw();
  return kit;
}
