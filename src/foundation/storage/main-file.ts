/**
 * Whose the main file is, and whether this tab knows its text. As long as both are so, the open diary needn't be written
 * whole: what changes in it rests on notes, or on a small record of the market's values.
 */
import { native } from '../native';
import { readText } from './device';
import { DIARY } from './keys';

let known: { pf: string; text: string } | null = null;

/** The file holds this portfolio's diary, as this tab read or wrote it. */
export function knowMain(pf: string, text: string): void {
  // A host's file changes through this page alone: its text needn't be kept.
  known = { pf, text: native.available ? '' : text };
}

/** It is damaged or gone: the next write is a whole one. */
export function forgetMain(): void {
  known = null;
}

export function isMain(pf: string): boolean {
  return known?.pf === pf && (native.available || readText(DIARY) === known.text);
}
