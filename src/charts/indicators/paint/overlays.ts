/**
 * Paints the indicators on the price plot: the heat map and the volume under the candles, lines and events over them.
 */
import { clamp } from '../../../foundation/helpers';
import { hexA } from '../../../foundation/pictures/colors';
import type { ChartLayout } from '../../model/types';
import { type StudyParams, studyKind, studyParams } from '../study-params';
import { getDrawnStudies } from '../enabled-studies';
import type { StudyFrame, StudyHost, StudyValueOf } from '../types';
import { findLastValue, values } from '../values';
import { paintBubbles, paintDots } from './event-circles';
import { paintHeatMap } from './heat-map';
import { createRisingTest, dashFor, SeriesPlotter } from './series-plotter';
import { findVisibleExtremes } from './downsampling';
import { createTagShifter } from '../../model/price-tag';

/** Returns the fraction of the price plot's height that the volume at its bottom takes. */
export function bottomShare(instrumentKey: string): number {
  // The setting is a percentage, so 20 becomes 0.2. The result is 0 if the volume isn't drawn or
  // has a place other than under the candles.
  return getDrawnStudies(instrumentKey).includes('volume') && studyKind('volume') === 'under'
    ? studyParams('volume').height / 100
    : 0;
}

/**
 * Paints the volume on a scale of its own, from 0 at the bottom of the plot to the largest visible
 * value at the top of its share.
 */
function paintVolume(frame: StudyFrame, { volume, avg }: StudyValueOf<'volume'>, share: number): void {
  const params = studyParams('volume');
  // The average only counts towards the scale if it is shown, so a hidden one can't make the bars
  // smaller.
  const { hi } = findVisibleExtremes([volume, params.ma && avg], frame);
  // `hi` is -Infinity if no volume is visible, and 0 would lead to a division by 0 in the scale.
  if (!(hi > 0)) return;
  const { padT, plotH, slot } = frame.layout;
  const height = plotH * share;
  const base = padT + plotH;
  // With a plot 400 pixels high that starts at 10 and a share of 0.2, the base is at 410 and half
  // of the largest volume is at 370.
  const plot = new SeriesPlotter(frame, { top: base - height, height }, (value) => base - (value / hi) * height);
  plot.clipped(() => {
    plot.bars(volume, { ...params, width: clamp(slot * 0.68, 1, 18), alpha: 0.42, rises: createRisingTest(frame) });
    // Comes after the bars so that they don't cover the line.
    if (params.ma) plot.line(avg, params);
  });
}

/**
 * Must run before the candles are painted. The heat map comes first, as it would otherwise cover
 * the volume.
 */
export function drawUnder(host: StudyHost, frame: StudyFrame): void {
  const all = values(host, frame.points);
  const [heat, volume] = [all.get('liqheat'), all.get('volume')];
  // Checking `form` also handles an indicator without a value, and tells TypeScript which fields
  // exist.
  if (heat?.form === 'heat') paintHeatMap(host, frame, heat.heat);
  const share = bottomShare(host.key);
  if (volume?.form === 'volume' && share > 0) paintVolume(frame, volume, share);
}

function paintBand(plot: SeriesPlotter, { up, dn, mid }: StudyValueOf<'band'>, params: StudyParams): void {
  const { ctx } = plot.scene;
  if (params.fill) {
    ctx.beginPath();
    plot.along(up, plot.runs(up).flat());
    // The lower edge is followed backwards, so that the outline goes out along the top and returns
    // along the bottom. In the same direction, the two edges would be joined crosswise.
    plot.along(dn, plot.runs(dn).flat().toReversed());
    ctx.fillStyle = hexA(params.color, 0.08);
    ctx.fill();
  }
  // The lines come after the filling, so its tint doesn't lie over them.
  for (const edge of [up, dn]) plot.line(edge, { ...params, dash: dashFor(params.style) });
  // The middle line keeps its own dashes whatever style is chosen for the edges, which tells it
  // apart from them.
  if (params.mid) plot.line(mid, { color: hexA(params.color, 0.7), width: params.width, dash: [4, 3] });
}

/**
 * Paints in the order of the map, so later indicators cover earlier ones. The heat map and the
 * volume match no branch here because `drawUnder` paints them.
 */
export function drawOverlays(host: StudyHost, frame: StudyFrame): void {
  const { padT, plotH, Y } = frame.layout;
  const plot = new SeriesPlotter(frame, { top: padT, height: plotH }, Y);
  plot.clipped(() => {
    for (const [id, value] of values(host, frame.points)) {
      // Indicators in a pane have their own scale, and their values would be meaningless as prices
      // on this one.
      if (studyKind(id) === 'pane') continue;
      const params = studyParams(id);
      if (value.form === 'line') plot.line(value.main, { ...params, dash: dashFor(params.style) });
      else if (value.form === 'band') paintBand(plot, value, params);
      else if (value.form === 'dots') paintDots(frame, value, params);
      else if (value.form === 'bubbles') paintBubbles(frame, value, params);
    }
  });
}

/**
 * Returns the labels for the price scale with the last values of the indicator lines. They are moved away from the
 * label of the current price.
 */
export function getLastValueTags(host: StudyHost, layout: ChartLayout): { v: number; color: string; y: number }[] {
  const points = host.chart.points();
  const shiftFromPriceTag = createTagShifter(points, layout);
  return [...values(host, points)].flatMap(([id, { main }]) => {
    const { lastLabel, color } = studyParams(id);
    // Gives null for an indicator without a main line, with its label turned off, or in a separate
    // pane.
    const v = main && lastLabel && studyKind(id) !== 'pane' ? findLastValue(main) : null;
    // The comparison with null keeps a last value of 0. Only `y` is shifted, so the label still
    // shows the exact value.
    return v === null ? [] : [{ v, color, y: shiftFromPriceTag(layout.Y(v)) }];
  });
}
