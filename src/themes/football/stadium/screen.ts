/** The big screen over the stands: it shows today's change of the portfolio, or announces a goal. */
import { T } from '../../../foundation/i18n';
import { formatPercent, getFormattedNumberSign } from '../../../foundation/text/numbers';
import { createDownwardGradient } from '../../scene/colours';
import { type CanvasContext, drawAt } from '../../stage/canvas';
import { type Camera, projectPoint } from '../camera';
import { fitFont, isSecondBlinkColour, type GoalAnnouncement, getGoalText } from './lettering';
import { SCREEN } from './site';

export interface Rect {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface ScreenContent {
  ret: number | null;
  crash: boolean;
  shout?: GoalAnnouncement;
}

/**
 * The screen's size, and the lines of the text that announces the other side's goal, measured from the screen's top.
 * For other texts `lines` is empty.
 */
export interface ScreenLayout {
  w: number;
  h: number;
  lines: { text: string; width: number; top: number; bottom: number }[];
}

const RED = '#FF5C6C';

/** Returns the usual place of the big screen, which is used if the page leaves it free. */
export function getScreenRect(camera: Camera): Rect {
  const [x, y] = projectPoint(camera, [SCREEN.left, SCREEN.top, SCREEN.z]);
  const [right, bottom] = projectPoint(camera, [SCREEN.right, SCREEN.bottom, SCREEN.z]);
  return { x, y, w: right - x, h: bottom - y };
}

/** Rounds a rectangle to whole device pixels, so that the repainted screen covers the old one completely. */
export function roundToPixels({ x, y, w, h }: Rect, ratio: number): Rect {
  const snap = (px: number): number => Math.round(px * ratio) / ratio;
  return { x: snap(x), y: snap(y), w: snap(w), h: snap(h) };
}

/** Draws the screen's frame and the ropes from which the screen hangs. */
export function drawScreenFrame(pen: CanvasContext, { x, y, w, h }: Rect, night: boolean): void {
  const [steel, dull] = night ? ['#6f83a8', '#2c3a58'] : ['#ffffff', '#9fb0c8'];
  const edge = Math.max(2, 0.05 * h);
  pen.fillStyle = dull;
  for (const share of [0.16, 0.84]) pen.fillRect(x + share * w - 1, 0, 2, y);
  pen.fillStyle = steel;
  pen.fillRect(x - edge, y - edge, w + 2 * edge, h + 2 * edge);
  pen.fillStyle = '#1b2438';
  pen.fillRect(x - edge / 2, y - edge / 2, w + edge, h + edge);
}

export const getScreenText = ({ ret, shout }: ScreenContent): string =>
  shout ? getGoalText(shout) : formatPercent(ret);

/** Whether the screen shows a negative change. A change that is rounded to zero isn't negative. */
const falls = (showing: ScreenContent): boolean => !showing.shout && getFormattedNumberSign(getScreenText(showing)) < 0;

function inkOf(showing: ScreenContent): string {
  const { shout } = showing;
  if (!shout) return falls(showing) ? RED : '#5BEA9A';
  if (shout.conceded) return isSecondBlinkColour(shout, 3) ? RED : '#FFFFFF';
  return isSecondBlinkColour(shout, 4) ? '#FFE15A' : '#FFFFFF';
}

function writeHead(pen: CanvasContext, { w, h }: Rect, { crash, shout }: ScreenContent): void {
  const head = shout ? 'JOVIMAR' : crash ? T('КРАСНАЯ КАРТОЧКА') : T('ПОРТФЕЛЬ ЗА ДЕНЬ');
  const [size, down] = shout?.conceded ? [0.15, 0.15] : [0.2, 0.22];
  pen.fillStyle = 'rgba(200, 215, 235, 0.75)';
  fitFont(pen, head, 700, Math.max(5, size * h), 0.9 * w);
  pen.fillText(head, w / 2, down * h);
}

/** Writes the announcement of the other side's goal, in two lines if it has several words. */
function writeConceded(pen: CanvasContext, { w, h }: Rect, words: string): ScreenLayout['lines'] {
  const texts = words.replace(' ', '\n').split('\n');
  const [share, middle] = texts.length > 1 ? [0.27, 0.63] : [0.42, 0.62];
  const size = texts.reduce((most, text) => fitFont(pen, text, 800, most, 0.88 * w), Math.max(6, share * h));
  return texts.map((text, at) => {
    const y = middle * h + (at - (texts.length - 1) / 2) * 1.08 * size;
    pen.fillText(text, w / 2, y);
    return { text, width: pen.measureText(text).width, top: y - size / 2, bottom: y + size / 2 };
  });
}

function writeMain(pen: CanvasContext, rect: Rect, showing: ScreenContent): ScreenLayout['lines'] {
  const { w, h } = rect;
  const { crash, shout } = showing;
  pen.fillStyle = inkOf(showing);
  if (shout?.conceded) return writeConceded(pen, rect, getScreenText(showing));
  const carded = crash && !shout;
  const text = `${!carded && falls(showing) ? '▼ ' : ''}${getScreenText(showing)}`;
  fitFont(pen, text, 800, Math.max(8, (shout ? 0.52 : 0.46) * h), (carded ? 0.64 : 0.9) * w);
  pen.fillText(text, (carded ? 0.62 : 0.5) * w, 0.64 * h);
  pen.fillStyle = '#E8202E';
  if (carded) drawAt(pen, 0.15 * w, 0.64 * h, -0.15, () => pen.fillRect(-0.17 * h, -0.25 * h, 0.34 * h, 0.5 * h));
  return [];
}

export function drawScreen(pen: CanvasContext, rect: Rect, showing: ScreenContent): ScreenLayout {
  const { x, y, w, h } = rect;
  const [top, bottom] = showing.crash || showing.shout?.conceded ? ['#2a0a10', '#14050a'] : ['#0d1626', '#070c16'];
  pen.save();
  pen.translate(x, y);
  pen.beginPath();
  pen.rect(0, 0, w, h);
  pen.clip();
  pen.fillStyle = createDownwardGradient(pen, 0, h, [0, top], [1, bottom]);
  pen.fill();
  writeHead(pen, rect, showing);
  const lines = writeMain(pen, rect, showing);
  pen.fillStyle = 'rgba(0, 0, 0, 0.18)';
  for (let scan = 0; scan < h; scan += 2) pen.fillRect(0, scan, w, 0.7);
  pen.restore();
  return { w, h, lines };
}
