/** Defines the interfaces between a workspace tab and the contents of its side panel. */
import type { DisposableStore } from '../kit/disposable-store';
import type { InstrumentInfo } from '../tabs/instrument-info';
import type { ChartCell, OpenInstrumentOptions, OpenInstrumentRequest } from '../tabs/types';

export interface PostPicture {
  /** A JPEG image in base64. */
  data: string;
  w: number;
  h: number;
}

/** The functions of a tab that its side panel uses. */
export interface SidePanelHost {
  getActiveCell(): { cell: ChartCell; meta: InstrumentInfo };
  open(request: OpenInstrumentRequest, options: OpenInstrumentOptions): unknown;
  /** Returns an image of the active chart for a post in the community. It contains no data from the diary. */
  postPicture(): Promise<PostPicture>;
}

export interface SidePanelContent {
  /**
   * Called when another chart becomes active, or the active one shows another instrument. If the content has no method
   * `refresh`, this method is also called whenever `refresh` would be.
   */
  onActiveChartChange(): void;
  /**
   * Called when the diary changed or a logo was loaded. If this method is missing, `onActiveChartChange` is called
   * instead.
   */
  refresh?(): void;
  updatePrices?(): void;
}

/**
 * Creates one of the side panel's contents in `host`. Whatever has to end with this content, such as listeners and
 * timers, must be added to `disposables`.
 */
export type CreateSidePanelContent = (
  host: HTMLElement,
  charts: SidePanelHost,
  disposables: DisposableStore,
) => SidePanelContent;
