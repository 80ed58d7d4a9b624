/**
 * Paints the indicators on the price plot: the heat map and the volume under the candles; lines, large trades and
 * liquidations over them.
 */
import { clamp } from '../../../foundation/helpers';
import { addAlpha } from '../../../foundation/pictures/colors';
import type { ChartLayout } from '../../model/types';
import { type StudyParams, getStudyKind, getStudyParams } from '../study-params';
import { getVisibleStudies } from '../enabled-studies';
import type { StudyFrame, ChartStudyState, StudyValuesOf } from '../types';
import { findLastValue, getVisibleStudyValues } from '../study-values';
import { paintTradeBubbles, paintLiquidationDots } from './event-circles';
import { paintLiquidationHeatMap } from './paint-heat-map';
import { createRisingCandleCheck, getDashPatternForStyle, SeriesPlotter } from './series-plotter';
import { findVisibleExtremes } from './downsampling';
import { createShiftAwayFromPriceLabel } from '../../model/price-label';

/**
 * Returns the fraction of the price plot's height that the volume at its bottom takes; 0 if the volume isn't shown
 * there.
 */
export function getVolumeToPlotHeightRatio(instrumentKey: string): number {
  // The setting is a percentage: 20 gives 0.2.
  return getVisibleStudies(instrumentKey).includes('volume') && getStudyKind('volume') === 'under'
    ? getStudyParams('volume').height / 100
    : 0;
}

function paintVolume(frame: StudyFrame, { volume, avg }: StudyValuesOf<'volume'>, heightFraction: number): void {
  const params = getStudyParams('volume');
  // The average counts only if it is shown.
  const { hi } = findVisibleExtremes([volume, params.ma && avg], frame);
  // Also covers the case that no volume is visible, where `hi` is -Infinity. The scale below
  // divides by `hi`.
  if (!(hi > 0)) return;
  const { padT, plotH, slot } = frame.layout;
  const height = plotH * heightFraction;
  const base = padT + plotH;
  // Zero is at the bottom of the plot and the highest visible volume at the top of the band. With
  // a band of 74 pixels and a maximum of 200, a volume of 50 reaches 18.5 pixels up.
  const plot = new SeriesPlotter(frame, { top: base - height, height }, (value) => base - (value / hi) * height);
  plot.paintClipped(() => {
    plot.fillBars(volume, {
      ...params,
      width: clamp(slot * 0.68, 1, 18),
      opacity: 0.42,
      isRising: createRisingCandleCheck(frame),
    });
    if (params.ma) plot.strokeLine(avg, params);
  });
}

/**
 * Must run before the candles are painted. The heat map comes first, because the volume bars would
 * otherwise disappear under it.
 */
export function paintStudiesBehindCandles(studyState: ChartStudyState, frame: StudyFrame): void {
  const all = getVisibleStudyValues(studyState, frame.points);
  const [heat, volume] = [all.get('liqheat'), all.get('volume')];
  if (heat?.form === 'heat') paintLiquidationHeatMap(studyState, frame, heat.heat);
  const heightFraction = getVolumeToPlotHeightRatio(studyState.key);
  // The fraction is 0 if the volume has its own pane; it is then painted with the panes and not
  // here.
  if (volume?.form === 'volume' && heightFraction > 0) paintVolume(frame, volume, heightFraction);
}

function paintBollingerBands(plot: SeriesPlotter, { up, dn, mid }: StudyValuesOf<'band'>, params: StudyParams): void {
  const { ctx } = plot.frame;
  // The outline follows the upper edge forwards and the lower edge backwards, which encloses the
  // area between them. The first `lineTo` after `beginPath` acts as a move. The runs are joined by
  // `flat`, so unlike the lines the fill continues across gaps.
  if (params.fill) {
    ctx.beginPath();
    plot.addLineTo(up, plot.downsample(up).flat());
    plot.addLineTo(dn, plot.downsample(dn).flat().toReversed());
    ctx.fillStyle = addAlpha(params.color, 0.08);
    ctx.fill();
  }
  for (const edge of [up, dn]) plot.strokeLine(edge, { ...params, dash: getDashPatternForStyle(params.style) });
  // The middle line keeps its own dashes, whatever style is chosen for the edges, so that it can
  // be told from them.
  if (params.mid) plot.strokeLine(mid, { color: addAlpha(params.color, 0.7), width: params.width, dash: [4, 3] });
}

export function paintStudiesInFrontOfCandles(studyState: ChartStudyState, frame: StudyFrame): void {
  const { padT, plotH, Y } = frame.layout;
  // Takes over the price scale of the layout, so the values line up with the candles.
  const plot = new SeriesPlotter(frame, { top: padT, height: plotH }, Y);
  plot.paintClipped(() => {
    // Indicators are painted in the order of the map, later ones over earlier ones. The heat map
    // and the volume match none of the branches, because `paintStudiesBehindCandles` has painted
    // them.
    for (const [id, value] of getVisibleStudyValues(studyState, frame.points)) {
      if (getStudyKind(id) === 'pane') continue;
      const params = getStudyParams(id);
      if (value.form === 'line') plot.strokeLine(value.main, { ...params, dash: getDashPatternForStyle(params.style) });
      else if (value.form === 'band') paintBollingerBands(plot, value, params);
      else if (value.form === 'dots') paintLiquidationDots(frame, value, params);
      else if (value.form === 'bubbles') paintTradeBubbles(frame, value, params);
    }
  });
}

/**
 * Returns the price scale's labels with the newest value of each indicator that is drawn over the prices. Indicators
 * whose label is turned off have none. The labels are moved away from that of the current price.
 */
export function getStudyPriceScaleLabels(
  studyState: ChartStudyState,
  layout: ChartLayout,
): { v: number; color: string; y: number }[] {
  const points = studyState.chart.points();
  // One function serves all labels, so they all avoid the same price label.
  const avoidPriceLabel = createShiftAwayFromPriceLabel(points, layout);
  return [...getVisibleStudyValues(studyState, points)].flatMap(([id, { main }]) => {
    const { lastLabel, color } = getStudyParams(id);
    // Panes have their own scale, on which the value would have no meaning as a price. Indicators
    // without a main column or a newest value get no label either.
    const v = main && lastLabel && getStudyKind(id) !== 'pane' ? findLastValue(main) : null;
    // Only the position is shifted; `v` remains the exact value.
    return v === null ? [] : [{ v, color, y: avoidPriceLabel(layout.Y(v)) }];
  });
}
