/**
 * Everything that the storage needs to know of the diary. The app provides the port with `provideDiaryToStorage` when
 * it starts; before that, `getDiaryForStorage()` throws an error.
 */

import type { Namespace } from '../qz';

/**
 * The type of a diary. The storage uses only a few of its fields directly, such as `pfId`, and treats the rest as JSON.
 */
export type DiaryDocument = NonNullable<ReturnType<NonNullable<Namespace['engine']>['get']>>;

/**
 * What a part of a diary belongs to: "portfolio" is data of one portfolio. "app" is data that is the same for all
 * portfolios and is stored in the one that is open. "now" is data that the market and the clock change all the time.
 */
export type DataOwner = 'portfolio' | 'app' | 'now';

export interface DiaryPort {
  /** The open diary; null while none is open. */
  get(): DiaryDocument | null;
  /** Computes the diary's figures again after a change from another tab. */
  recalculateDocument(doc: DiaryDocument): void;
  /** The diary as it is written to its file. A combined portfolio is stored without the data of its members. */
  filed(doc: DiaryDocument): DiaryDocument;
  /**
   * Writes the id of the open portfolio into the diary, so that each saved file tells to which portfolio it belongs.
   */
  setPortfolioId(doc: DiaryDocument): void;
  /**
   * Called after this tab has written its portfolio to the main file, which contained another tab's portfolio before.
   */
  onPortfolioOpened(): void;
  /**
   * Returns whether a field of the diary belongs to one portfolio, to the whole app, or to the data that the market and
   * the clock change all the time. With `setting`, returns this for a single setting.
   */
  ownerOf(field: string, setting?: string): DataOwner;
  /**
   * Returns the diary's live prices and current exchange rates. They change all the time and are therefore also stored
   * separately.
   */
  getMarketData(doc: DiaryDocument): object;
  /**
   * Copies live prices and exchange rates into the diary if they are newer than its own. `at` is the time at which they
   * were written.
   */
  mergeMarketData(doc: DiaryDocument, market: object, at: number): void;
  onUserDataChanged(): void;
}

let port: DiaryPort | null = null;

export function provideDiaryToStorage(diaryPort: DiaryPort): void {
  port = diaryPort;
}

export function getDiaryForStorage(): DiaryPort {
  if (!port) throw new Error('The storage knows of no diary');
  return port;
}

/** The id of the first portfolio. A diary of an older version has no portfolio id and belongs to this portfolio. */
export const DEFAULT_PORTFOLIO_ID = 'main';

export function getPortfolioId({ pfId }: DiaryDocument): string {
  return pfId ?? DEFAULT_PORTFOLIO_ID;
}
