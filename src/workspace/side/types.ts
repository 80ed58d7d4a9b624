import type { DisposableStore } from '../kit/disposable-store';
import type { InstrumentInfo } from '../tabs/instrument-info';
import type { ChartCell, OpenOptions, OpenRequest } from '../tabs/types';

export interface PostPicture {
  /** A JPEG in base64. */
  data: string;
  w: number;
  h: number;
}

/** The tab, as its side panel sees it. */
export interface SidePanelHost {
  active(): { cell: ChartCell; meta: InstrumentInfo };
  open(request: OpenRequest, how: OpenOptions): unknown;
  /** Of the active chart. */
  postPicture(): Promise<PostPicture>;
}

/** What fills the side panel. */
export interface SidePanelContent {
  /** Another chart is active, or shows something else. */
  follow(): void;
  /** The diary has changed, or a logo was found. Without it, `follow`. */
  refresh?(): void;
  /** With every tick. */
  live?(): void;
}

/** `host` is the mode's own; whatever it starts ends with `life`. */
export type CreateSidePanelContent = (
  host: HTMLElement,
  charts: SidePanelHost,
  life: DisposableStore,
) => SidePanelContent;
