/**
 * All that the storage knows of the diary that it keeps. The diary's floor hands it over once, before the first start;
 * without it nothing of a diary is read or written.
 */

import type { Namespace } from '../qz';

/** A diary, by type only: what is in it is read through the port, or as JSON. */
export type Doc = NonNullable<ReturnType<NonNullable<Namespace['engine']>['get']>>;

/**
 * Whose a part of a diary is: its portfolio's; the app's, which lies in whichever portfolio is open; or the market's and the
 * clock's, who write it all the time.
 */
export type Owner = 'portfolio' | 'app' | 'now';

export interface DiaryPort {
  /** The open diary; null before the first one. */
  get(): Doc | null;
  /** It was changed from outside: its figures are made anew. */
  followed(doc: Doc): void;
  /** As its file holds it. */
  filed(doc: Doc): Doc;
  /** Writes into it whose it is. */
  stamp(doc: Doc): void;
  /** Another portfolio than before stands in the main file. */
  opened(): void;
  /** Whose a field of the document is, or with a second name one of its settings. */
  ownerOf(field: string, setting?: string): Owner;
  /** What the market writes into it all the time. */
  market(doc: Doc): object;
  /** Takes that on where it is newer than what stands there. `at`: when it was written. */
  takeMarket(doc: Doc, market: object, at: number): void;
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
export const FIRST_PORTFOLIO = 'main';

/** Whose a diary is. */
export function idOf({ pfId }: Doc): string {
  return pfId ?? FIRST_PORTFOLIO;
}
