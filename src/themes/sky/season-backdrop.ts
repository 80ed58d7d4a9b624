/**
 * The painted backdrop of the autumn and winter themes. It can show its night picture in light mode and its day picture
 * in dark mode, because the picture follows the time of day and the weather.
 */
import { createPictureCache } from '../scene/picture-cache';
import type { ColourMode } from '../scene/text-colours';
import type { Stage } from '../stage/painter';
import type { CanvasContext } from '../stage/canvas';

const album = createPictureCache('img/ground', () => false);
const FADE_MS = 900;
/**
 * Over this many pixels below the picture's upper edge, the sky's colour fades into the picture, so that no edge is
 * visible.
 */
const EDGE = 160;

/**
 * Returns the numbers for the last background layer, which is the picture, from a CSS value such as "100% 160px,
 * 2028px" or "0px 0px, -90px -63px".
 */
const lastLayer = (value: string): number[] => (value.split(',').at(-1) ?? '').trim().split(' ').map(Number.parseFloat);

export class SeasonBackdrop {
  private readonly element = document.querySelector<HTMLElement>('.bg-fx');
  /** The picture that `choose` has set. Null before that, while the picture follows the page's light or dark mode. */
  private chosen: ColourMode | null = null;
  private wanted: ColourMode | null = null;
  private before: Node | null = null;

  constructor(
    private readonly skin: string,
    private readonly stage: Stage,
  ) {}

  get look(): ColourMode {
    return this.chosen ?? (this.stage.light ? 'light' : 'dark');
  }

  /** The element whose style properties hold the sky's colours for the shown picture. */
  get place(): Element {
    return this.element ?? document.documentElement;
  }

  /** Whether the current picture is loaded, so that `draw` can draw it. */
  get ready(): boolean {
    return this.picture(this.look) !== null;
  }

  /** Whether the picture that was chosen last is shown; false while it is being loaded. */
  get settled(): boolean {
    return this.chosen === this.wanted;
  }

  /**
   * Shows the day or night picture and returns whether the picture has changed. If the new picture isn't loaded yet,
   * the old one stays; a frame is drawn after loading, in which the painter calls `choose` again.
   */
  choose(look: ColourMode): boolean {
    this.wanted = look;
    if (look === this.chosen) return false;
    if (!this.picture(look)) {
      void album.waitUntilSettled([this.nameOf(look)]).then(() => this.picture(look) && this.stage.kick());
      return false;
    }
    const changes = look !== this.look;
    if (changes && !this.stage.reduced) this.fade();
    this.chosen = look;
    Object.assign(this.element?.dataset ?? {}, { skin: this.skin, theme: look });
    return changes;
  }

  /**
   * Draws the backdrop on a canvas as the page shows it, tinted by the weather and the night. Used to measure the
   * colours behind the text.
   */
  draw(pen: CanvasContext): void {
    const picture = this.picture(this.look);
    if (!this.element || !picture) return;
    const { backgroundColor: far, backgroundSize, backgroundPosition } = getComputedStyle(this.element);
    const [width = 0] = lastLayer(backgroundSize);
    const [x = 0, y = 0] = lastLayer(backgroundPosition);
    const cover = (colour: string): void => {
      pen.fillStyle = colour;
      pen.fillRect(0, 0, this.stage.width, this.stage.height);
    };
    cover(far);
    pen.drawImage(picture, x, y, width, (width * picture.height) / picture.width);
    const edge = pen.createLinearGradient(0, y, 0, y + EDGE);
    edge.addColorStop(0, far);
    edge.addColorStop(1, 'transparent');
    pen.fillStyle = edge;
    pen.fillRect(0, y, this.stage.width, EDGE);
    cover(getComputedStyle(this.element, '::before').backgroundColor);
    pen.globalCompositeOperation = 'multiply';
    cover(getComputedStyle(this.element, '::after').backgroundColor);
    pen.globalCompositeOperation = 'source-over';
  }

  remove(): void {
    this.before?.parentNode?.removeChild(this.before);
    delete this.element?.dataset['skin'];
    delete this.element?.dataset['theme'];
  }

  private nameOf(look: ColourMode): string {
    return `${this.skin}-${look}`;
  }

  private picture(look: ColourMode): HTMLImageElement | null {
    return album.get(this.nameOf(look));
  }

  /** Keeps the old picture above the new one for a moment and fades it out. */
  private fade(): void {
    if (!this.element || this.before) return;
    const before = this.element.cloneNode() as HTMLElement;
    this.before = before;
    // The old picture may have followed the page's light or dark mode, which may just have changed, so its own mode is
    // set explicitly.
    Object.assign(before.dataset, { skin: this.skin, theme: this.look });
    this.element.after(before);
    const end = (): void => {
      before.remove();
      this.before = null;
    };
    before.animate({ opacity: [1, 0] }, FADE_MS).finished.then(end, end);
  }
}
