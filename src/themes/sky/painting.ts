/**
 * The painted ground under a season's sky. It goes by the hour and not by the page's look: by day lamps and stars are out
 * behind dark panes too, and a night stays a night behind pale ones.
 */
import { createAlbum } from '../scene/album';
import type { Look } from '../scene/inks';
import type { Stage } from '../stage/painter';
import type { Pen } from '../stage/brush';

const album = createAlbum('img/ground', () => false);
const FADE_MS = 900;
/** Over the picture's upper edge the sky's colour thins out over so many pixels. */
const EDGE = 160;

/** Of "100% 160px, 2028px" or "0px 0px, -90px -63px" what belongs to the picture: the last layer. */
const lastLayer = (value: string): number[] => (value.split(',').at(-1) ?? '').trim().split(' ').map(Number.parseFloat);

export class Painting {
  private readonly element = document.querySelector<HTMLElement>('.bg-fx');
  /** Null while it follows the page. */
  private chosen: Look | null = null;
  private wanted: Look | null = null;
  private before: Node | null = null;

  constructor(
    private readonly skin: string,
    private readonly stage: Stage,
  ) {}

  get look(): Look {
    return this.chosen ?? (this.stage.light ? 'light' : 'dark');
  }

  /** Where its colours are to be read. */
  get place(): Element {
    return this.element ?? document.documentElement;
  }

  /** It can be drawn. */
  get ready(): boolean {
    return this.picture(this.look) !== null;
  }

  /** It is the one that was chosen last. */
  get settled(): boolean {
    return this.chosen === this.wanted;
  }

  /** Answers whether it has changed. It stays as it is until the other picture has come, of which the stage hears. */
  choose(look: Look): boolean {
    this.wanted = look;
    if (look === this.chosen) return false;
    if (!this.picture(look)) {
      void album.settled([this.nameOf(look)]).then(this.stage.kick);
      return false;
    }
    const changes = look !== this.look;
    if (changes && !this.stage.reduced) this.fade();
    this.chosen = look;
    Object.assign(this.element?.dataset ?? {}, { skin: this.skin, theme: look });
    return changes;
  }

  /** Paints it as the page shows it, with the tints of the weather and the night. */
  draw(pen: Pen): void {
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

  private nameOf(look: Look): string {
    return `${this.skin}-${look}`;
  }

  private picture(look: Look): HTMLImageElement | null {
    return album.get(this.nameOf(look));
  }

  /** The old painting stays over the new one for a moment. */
  private fade(): void {
    if (!this.element || this.before) return;
    const before = this.element.cloneNode() as HTMLElement;
    this.before = before;
    // It has followed the page until now, which may just have changed its look.
    Object.assign(before.dataset, { skin: this.skin, theme: this.look });
    this.element.after(before);
    const end = (): void => {
      before.remove();
      this.before = null;
    };
    before.animate({ opacity: [1, 0] }, FADE_MS).finished.then(end, end);
  }
}
