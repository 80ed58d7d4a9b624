/** Decides which mood a theme shows: a running preview, else the mood that the user has fixed, else the market's. */
import { isFiniteNumber } from '../../foundation/type-guards';
import { classify, isMood, sample, type Mood } from '../mood/moods';
import type { Clock } from './animation-loop';

/** What the selector needs from its theme. */
export interface MoodSelectorOptions {
  settings(): { sens: string; src: string; fixed: string };
  /** Shows the mood. `change` is today's change of the portfolio, which decides how strongly the mood shows. */
  show(mood: Mood, change: number | null): void;
  /**
   * Shows a notice of a crash or a rally. Returns false when it couldn't, for example on a hidden page; the notice may
   * then be shown later.
   */
  showNotice(mood: 'gold' | 'storm'): boolean;
  /**
   * Whether notices have to wait, for example while the app is locked. The notice shown afterwards follows the mood of
   * that moment.
   */
  shouldWait(): boolean;
  /** Called when the shown mood has changed, or a preview has begun or ended. */
  onChange(): void;
}

const PREVIEW_MS = 12_000;
const TOAST_PAUSE_MS = 20 * 60_000;

export function createMoodSelector(options: MoodSelectorOptions, clock: Pick<Clock, 'now' | 'timer'>) {
  const state = { mode: null as Mood | null, preview: null as Mood | null, ret: null as number | null };
  const noticeShownAt = new Map<Mood, number>();
  /**
   * The mood that the market's change gave last. Near a border between two moods this one stays; previewed moods don't
   * count.
   */
  let marketMood: Mood | null = null;
  /** Whether the market has brought a new mood of which the user has had no notice yet. */
  let isNoticePending = false;
  let previewUntil = 0;
  let cancelPreview: (() => void) | undefined;

  /** Ends a running preview without choosing a new mood. Also called when the theme is deactivated. */
  function dropPreview(): void {
    cancelPreview?.();
    cancelPreview = undefined;
    state.preview = null;
  }

  /** Whether the mood was previewed or fixed by the user, and so says nothing about the market. */
  const isOwn = (): boolean => state.preview !== null || options.settings().src === 'fixed';

  function showPendingNotice(): void {
    const { mode } = state;
    if (!isNoticePending || options.shouldWait()) return;
    isNoticePending = false;
    if (mode !== 'gold' && mode !== 'storm') return;
    if (clock.now() - (noticeShownAt.get(mode) ?? -Infinity) < TOAST_PAUSE_MS) return;
    if (options.showNotice(mode)) noticeShownAt.set(mode, clock.now());
  }

  function recompute(quiet = false): void {
    // The timer of a page in the background runs late, so the end of the preview is checked here, too.
    if (clock.now() > previewUntil) state.preview = null;
    const { sens, src, fixed } = options.settings();
    const chosen = state.preview ?? (src === 'fixed' && isMood(fixed) ? fixed : null);
    const before = state.mode;
    const mood = chosen ?? (marketMood = classify(state.ret, sens, marketMood));
    const own = isOwn();
    state.mode = mood;
    options.show(mood, own ? sample(mood, sens) : state.ret);
    if (mood !== before || own) isNoticePending = before !== null && !quiet && !own;
    if (!quiet) showPendingNotice();
    if (mood !== before && !state.preview) options.onChange();
  }

  /** Previews a mood for a while. Any value that is no mood ends a running preview. */
  function preview(mood: unknown, ms = PREVIEW_MS): void {
    dropPreview();
    if (isMood(mood)) {
      state.preview = mood;
      previewUntil = clock.now() + ms;
      cancelPreview = clock.timer(() => preview(null), ms);
    }
    recompute(true);
    options.onChange();
  }

  /** Stores today's change, also while the theme isn't active. */
  function setTodayChange(ret: number | null | undefined): void {
    state.ret = isFiniteNumber(ret) ? ret : null;
  }

  return { state, isOwn, setTodayChange, recompute, preview, dropPreview };
}
