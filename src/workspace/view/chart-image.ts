/** Creates images of a chart: a PNG to save, and a JPEG for a post in the community. */
import { SANS_FONT_STACK } from '../../foundation/text/fonts';
import { getChartColors } from '../../charts/paint/theme-colours';
import { getChartTimeframeLabel } from '../../charts/widgets/timeframes';
import { T, appendReason } from '../../foundation/i18n';
import { store } from '../../foundation/store';
import type { PostPicture } from '../side/types';
import { getInstrumentPriceTextAndChange } from '../tabs/instrument-info';
import type { ChartCellView } from './chart-cell-view';
import { toast } from '../../foundation/ui/toasts';
import { getErrorMessage } from '../../foundation/helpers';
import { base64ToBytes } from '../../foundation/bytes';
import { getToday } from '../../foundation/time/days';
import { formatDate } from '../../foundation/time/date-text';

const POST_IMAGE_LIMITS = { side: 1600, bytes: 850 * 1024, qualities: [0.92, 0.82, 0.72, 0.62, 0.52, 0.42, 0.32] };

function createCanvasContext(width: number, height: number): CanvasRenderingContext2D {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('no canvas');
  return context;
}

function drawChartWithHeader({ widget, meta }: ChartCellView): HTMLCanvasElement {
  const { canvas } = widget.chart;
  const scale = canvas.width / canvas.clientWidth;
  const toCanvasPixels = (size: number): number => Math.round(size * scale);
  const header = toCanvasPixels(36);
  const context = createCanvasContext(canvas.width, canvas.height + header);
  const { bg, text, axis } = getChartColors();
  context.fillStyle = bg;
  context.fillRect(0, 0, canvas.width, context.canvas.height);
  context.textBaseline = 'middle';

  // During a replay the current price is left out, because the chart doesn't show it.
  const price = widget.replay ? [] : [getInstrumentPriceTextAndChange(meta).text];
  const title = [meta.title, getChartTimeframeLabel(widget.state.tf), ...price].join(' · ');
  Object.assign(context, {
    fillStyle: text,
    font: `700 ${toCanvasPixels(14)}px ${SANS_FONT_STACK}`,
    textAlign: 'left',
  });
  context.fillText(title, toCanvasPixels(12), header / 2, canvas.width - 2 * toCanvasPixels(12));

  // If there is too little space beside the title, the app's name is drawn without the date or not at all.
  const availableWidth = canvas.width - context.measureText(title).width - 3 * toCanvasPixels(12);
  Object.assign(context, {
    fillStyle: axis,
    font: `500 ${toCanvasPixels(11.5)}px ${SANS_FONT_STACK}`,
    textAlign: 'right',
  });
  const signatures = [`Jovimar · ${formatDate(getToday())}`, 'Jovimar'];
  const signature = signatures.find((words) => context.measureText(words).width <= availableWidth);
  context.fillText(signature ?? '', canvas.width - toCanvasPixels(12), header / 2);

  context.drawImage(canvas, 0, header);
  return context.canvas;
}

/**
 * Draws the chart as an image. A public image contains no data from the diary. Returns null if the chart isn't visible.
 */
function captureChart(cellView: ChartCellView, mode: 'public' | 'private'): HTMLCanvasElement | null {
  const { widget } = cellView;
  if (!widget.chart.canvas.width || !widget.chart.canvas.clientWidth) return null;
  try {
    widget.snapshot = mode;
    widget.refreshNotes();
    widget.chart.render();
    return drawChartWithHeader(cellView);
  } finally {
    widget.snapshot = null;
    widget.refreshNotes();
  }
}

function encodeCanvas(canvas: HTMLCanvasElement, type: string, quality?: number): string {
  const data = canvas.toDataURL(type, quality).split(',')[1];
  if (!data) throw new Error('no picture');
  return data;
}

function scaleDownForPost(chartImage: HTMLCanvasElement): HTMLCanvasElement {
  const scale = POST_IMAGE_LIMITS.side / Math.max(chartImage.width, chartImage.height);
  if (scale >= 1) return chartImage;
  const context = createCanvasContext(Math.round(chartImage.width * scale), Math.round(chartImage.height * scale));
  context.imageSmoothingQuality = 'high';
  context.drawImage(chartImage, 0, 0, context.canvas.width, context.canvas.height);
  return context.canvas;
}

export async function createPostPicture(cellView: ChartCellView): Promise<PostPicture> {
  const chartImage = captureChart(cellView, 'public');
  if (!chartImage) throw new Error('no chart');
  const small = scaleDownForPost(chartImage);
  for (const quality of POST_IMAGE_LIMITS.qualities) {
    const data = encodeCanvas(small, 'image/jpeg', quality);
    if (data.length * 0.75 < POST_IMAGE_LIMITS.bytes) return { data, w: small.width, h: small.height };
  }
  throw new Error('too large');
}

export async function saveChartImage(cellView: ChartCellView): Promise<void> {
  const name = `chart-${cellView.meta.title}-${cellView.widget.state.tf}-${getToday()}`.replace(/[^\w.-]+/g, '_');
  try {
    const chartImage = captureChart(cellView, 'private');
    if (!chartImage) return;
    const bytes = base64ToBytes(encodeCanvas(chartImage, 'image/png'));
    const { ok, folder } = await store.saveImage(`${name}.png`, 'image/png', bytes);
    if (ok) toast(folder ? T('Снимок графика сохранён в «Изображения» → Jovimar') : T('Снимок графика сохранён'), 'ok');
  } catch (error) {
    toast(appendReason(T('Не удалось сохранить снимок'), getErrorMessage(error)), 'err');
  }
}
