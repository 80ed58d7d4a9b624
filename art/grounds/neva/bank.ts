// The far bank is painted on separate canvases, so that the river can reflect it and its lights can glow.
import { createCanvas, type CanvasContext } from '../../brush/paper';
import { LINE, WIDTH, type Ground } from '../ground';

export const SCALE = 1.5;

/** The colours of floodlit stone, of lamps and of gilding. */
export const [STONE, WARM, PALE_WARM, LAMP] = ['#3a3f48', '#e0a653', '#ffd58a', '#ffdc9a'];
export const getGoldColour = ({ by }: Ground): string => by('#f3c866', '#cf9a2f');

export interface Bank extends Ground {
  /** A canvas with only the lights. */
  lights: CanvasContext;
}

export const createBankCanvas = (): CanvasContext => createCanvas(WIDTH, LINE, SCALE);

export function copySheet(pen: CanvasContext, sheet: CanvasContext, lift = 0): CanvasContext {
  pen.drawImage(sheet.canvas, 0, -lift, WIDTH, LINE);
  return pen;
}
