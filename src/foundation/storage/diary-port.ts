/**
 * All that the storage knows of the diary that it keeps. The diary's floor hands it over once, before the first start;
 * without it nothing of a diary is read or written.
 */

import type { Namespace } from '../qz';

/** A diary, by type only: what is in it is read through the port, or as JSON. */
export type DiaryDocument = NonNullable<ReturnType<NonNullable<Namespace['engine']>['get']>>;

/**
 * Whose a part of a diary is: its portfolio's; the app's, which lies in whichever portfolio is open; or the market's and the
 * clock's, who write it all the time.
 */
export type DataOwner = 'portfolio' | 'app' | 'now';

export interface DiaryPort {
  /** The open diary; null before the first one. */
  get(): DiaryDocument | null;
  /** It was changed from outside: its figures are made anew. */
  recalculateDocument(doc: DiaryDocument): void;
  /** As its file holds it. */
  filed(doc: DiaryDocument): DiaryDocument;
  /** Writes into it whose it is. */
  stamp(doc: DiaryDocument): void;
  /** Another portfolio than before stands in the main file. */
  onPortfolioOpened(): void;
  /** Whose a field of the document is, or with a second name one of its settings. */
  ownerOf(field: string, setting?: string): DataOwner;
  /** What the market writes into it all the time. */
  market(doc: DiaryDocument): object;
  /** Takes that on where it is newer than what stands there. `at`: when it was written. */
  mergeMarketData(doc: DiaryDocument, market: object, at: number): void;
  /** The person's data have changed. */
  changed(): void;
}

let port: DiaryPort | null = null;

export function connectDiary(given: DiaryPort): void {
  port = given;
}

export function diary(): DiaryPort {
  if (!port) throw new Error('The storage knows of no diary');
  return port;
}

/** The portfolio of the time when there was only one. */
export const DEFAULT_PORTFOLIO_ID = 'main';

/** Whose a diary is. */
export function idOf({ pfId }: DiaryDocument): string {
  return pfId ?? DEFAULT_PORTFOLIO_ID;
}
