/** Creates images of a chart: a PNG to save, and a JPEG for a post in the community. */
import { SANS_FONT_STACK } from '../../foundation/text/fonts';
import { theme } from '../../charts/paint/colours';
import { tfLabel } from '../../charts/widgets/timeframes';
import { T, withReason } from '../../foundation/i18n';
import { store } from '../../foundation/store';
import type { PostPicture } from '../side/types';
import { priceOf } from '../tabs/instrument-info';
import type { ChartCellView } from './chart-cell-view';
import { toast } from '../../foundation/ui/toasts';
import { errorMessage } from '../../foundation/helpers';
import { base64ToBytes } from '../../foundation/bytes';
import { dayNow } from '../../foundation/time/days';
import { fmtDate } from '../../foundation/time/date-text';

const POST = { side: 1600, bytes: 850 * 1024, qualities: [0.92, 0.82, 0.72, 0.62, 0.52, 0.42, 0.32] };

function surface(width: number, height: number): CanvasRenderingContext2D {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('no canvas');
  return pen;
}

function withHeader({ widget, meta }: ChartCellView): HTMLCanvasElement {
  const { canvas } = widget.chart;
  const scale = canvas.width / canvas.clientWidth;
  const px = (size: number): number => Math.round(size * scale);
  const header = px(36);
  const pen = surface(canvas.width, canvas.height + header);
  const { bg, text, axis } = theme();
  pen.fillStyle = bg;
  pen.fillRect(0, 0, canvas.width, pen.canvas.height);
  pen.textBaseline = 'middle';

  // During a replay the current price is left out, because the chart doesn't show it.
  const price = widget.replay ? [] : [priceOf(meta).text];
  const title = [meta.title, tfLabel(widget.state.tf), ...price].join(' · ');
  Object.assign(pen, { fillStyle: text, font: `700 ${px(14)}px ${SANS_FONT_STACK}`, textAlign: 'left' });
  pen.fillText(title, px(12), header / 2, canvas.width - 2 * px(12));

  // If there is too little space beside the title, the app's name is drawn without the date or not at all.
  const room = canvas.width - pen.measureText(title).width - 3 * px(12);
  Object.assign(pen, { fillStyle: axis, font: `500 ${px(11.5)}px ${SANS_FONT_STACK}`, textAlign: 'right' });
  const signatures = [`Jovimar · ${fmtDate(dayNow())}`, 'Jovimar'];
  const signature = signatures.find((words) => pen.measureText(words).width <= room);
  pen.fillText(signature ?? '', canvas.width - px(12), header / 2);

  pen.drawImage(canvas, 0, header);
  return pen.canvas;
}

/**
 * Draws the chart as an image. A public image contains no data from the diary. Returns null if the chart isn't visible.
 */
function shotCanvas(shown: ChartCellView, mode: 'public' | 'private'): HTMLCanvasElement | null {
  const { widget } = shown;
  if (!widget.chart.canvas.width || !widget.chart.canvas.clientWidth) return null;
  try {
    widget.snapshot = mode;
    widget.refreshNotes();
    widget.chart.render();
    return withHeader(shown);
  } finally {
    widget.snapshot = null;
    widget.refreshNotes();
  }
}

function base64Of(canvas: HTMLCanvasElement, type: string, quality?: number): string {
  const data = canvas.toDataURL(type, quality).split(',')[1];
  if (!data) throw new Error('no picture');
  return data;
}

function scaledDown(picture: HTMLCanvasElement): HTMLCanvasElement {
  const scale = POST.side / Math.max(picture.width, picture.height);
  if (scale >= 1) return picture;
  const pen = surface(Math.round(picture.width * scale), Math.round(picture.height * scale));
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, 0, 0, pen.canvas.width, pen.canvas.height);
  return pen.canvas;
}

export async function shotJpeg(shown: ChartCellView): Promise<PostPicture> {
  const picture = shotCanvas(shown, 'public');
  if (!picture) throw new Error('no chart');
  const small = scaledDown(picture);
  for (const quality of POST.qualities) {
    const data = base64Of(small, 'image/jpeg', quality);
    if (data.length * 0.75 < POST.bytes) return { data, w: small.width, h: small.height };
  }
  throw new Error('too large');
}

export async function snapshot(shown: ChartCellView): Promise<void> {
  const name = `chart-${shown.meta.title}-${shown.widget.state.tf}-${dayNow()}`.replace(/[^\w.-]+/g, '_');
  try {
    const picture = shotCanvas(shown, 'private');
    if (!picture) return;
    const bytes = base64ToBytes(base64Of(picture, 'image/png'));
    const { ok, folder } = await store.saveImage(`${name}.png`, 'image/png', bytes);
    if (ok) toast(folder ? T('Снимок графика сохранён в «Изображения» → Jovimar') : T('Снимок графика сохранён'), 'ok');
  } catch (error) {
    toast(withReason(T('Не удалось сохранить снимок'), errorMessage(error)), 'err');
  }
}
