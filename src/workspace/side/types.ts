import type { DisposableStore } from '../kit/disposable-store';
import type { Meta } from '../tabs/meta';
import type { Cell, OpenOptions, OpenRequest } from '../tabs/types';

export interface PostPicture {
  /** A JPEG in base64. */
  data: string;
  w: number;
  h: number;
}

/** The tab, as its side panel sees it. */
export interface Charts {
  active(): { cell: Cell; meta: Meta };
  open(request: OpenRequest, how: OpenOptions): unknown;
  /** Of the active chart. */
  postPicture(): Promise<PostPicture>;
}

/** What fills the side panel. */
export interface Mode {
  /** Another chart is active, or shows something else. */
  follow(): void;
  /** The diary has changed, or a logo was found. Without it, `follow`. */
  refresh?(): void;
  /** With every tick. */
  live?(): void;
}

/** `host` is the mode's own; whatever it starts ends with `life`. */
export type StartMode = (host: HTMLElement, charts: Charts, life: DisposableStore) => Mode;
