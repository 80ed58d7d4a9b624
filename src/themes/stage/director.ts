/** Decides which mood a theme shows: a preview, else the person's own, else the market's. */
import { isNumber } from '../../foundation/type-guards';
import { classify, isMood, sample, type Mood } from '../mood/moods';
import type { Clock } from './loop';

export interface Cues {
  settings(): { sens: string; src: string; fixed: string };
  /** Plays the mood; `change` is the day's change that its strengths follow. */
  show(mood: Mood, change: number | null): void;
  /** Tells of a crash or a rally, and answers whether it did: a hidden page doesn't use up the toast. */
  announce(mood: 'gold' | 'storm'): boolean;
  /** Whether nobody can be told now. Afterwards he is told what is true then. */
  waits(): boolean;
  /** The mood shown has changed, or a preview has begun or ended. */
  changed(): void;
}

const PREVIEW_MS = 12_000;
const TOAST_PAUSE_MS = 20 * 60_000;

export function createDirector(cues: Cues, clock: Pick<Clock, 'now' | 'timer'>) {
  const state = { mode: null as Mood | null, preview: null as Mood | null, ret: null as number | null };
  const toldAt = new Map<Mood, number>();
  /** What the day last made by itself: near a border this one stays, not one that was only looked at. */
  let market: Mood | null = null;
  /** The mood has come by itself, and nobody was told yet. */
  let isNews = false;
  let previewUntil = 0;
  let cancelPreview: (() => void) | undefined;

  /** Also for a theme that goes off: nothing is decided or told. */
  function dropPreview(): void {
    cancelPreview?.();
    cancelPreview = undefined;
    state.preview = null;
  }

  /** Previewed or chosen by the person: it says nothing of the market. */
  const isOwn = (): boolean => state.preview !== null || cues.settings().src === 'fixed';

  function tellNews(): void {
    const { mode } = state;
    if (!isNews || cues.waits()) return;
    isNews = false;
    if (mode !== 'gold' && mode !== 'storm') return;
    if (clock.now() - (toldAt.get(mode) ?? -Infinity) < TOAST_PAUSE_MS) return;
    if (cues.announce(mode)) toldAt.set(mode, clock.now());
  }

  function recompute(quiet = false): void {
    // The timer of a page in the background rings late.
    if (clock.now() > previewUntil) state.preview = null;
    const { sens, src, fixed } = cues.settings();
    const chosen = state.preview ?? (src === 'fixed' && isMood(fixed) ? fixed : null);
    const before = state.mode;
    const mood = chosen ?? (market = classify(state.ret, sens, market));
    const own = isOwn();
    state.mode = mood;
    cues.show(mood, own ? sample(mood, sens) : state.ret);
    if (mood !== before || own) isNews = before !== null && !quiet && !own;
    if (!quiet) tellNews();
    if (mood !== before && !state.preview) cues.changed();
  }

  /** What is no mood ends a running preview. */
  function preview(mood: unknown, ms = PREVIEW_MS): void {
    dropPreview();
    if (isMood(mood)) {
      state.preview = mood;
      previewUntil = clock.now() + ms;
      cancelPreview = clock.timer(() => preview(null), ms);
    }
    recompute(true);
    cues.changed();
  }

  /** Keeps the day's change, also while the theme is off. */
  function hear(ret: number | null | undefined): void {
    state.ret = isNumber(ret) ? ret : null;
  }

  return { state, isOwn, hear, recompute, preview, dropPreview };
}
