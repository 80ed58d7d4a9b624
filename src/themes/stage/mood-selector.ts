/**
 * Decides which mood a theme shows: that of a running preview, else the one that the user has fixed, else the one for
 * the portfolio's change today.
 */
import { isFiniteNumber } from '../../foundation/type-guards';
import { getMoodOfChange, isMood, getTypicalChange, type Mood } from '../mood/moods';
import type { Clock } from './animation-loop';

/** The settings and callbacks that a theme passes to `createMoodSelector`. */
export interface MoodSelectorOptions {
  settings(): { sens: string; src: string; fixed: string };
  /**
   * Shows the mood. `change` decides how strongly: it is the portfolio's change today or, for a previewed or fixed
   * mood, a change that is typical of that mood.
   */
  show(mood: Mood, change: number | null): void;
  /**
   * Shows a notice that the portfolio has risen strongly ("gold") or crashed ("storm"). Returns false if the notice
   * couldn't be shown, for example on a hidden page; the pause before the next notice of this mood then doesn't begin.
   */
  showNotice(mood: 'gold' | 'storm'): boolean;
  /**
   * Returns whether a notice has to wait, for example while the app is locked. After the wait, the mood at that time
   * decides which notice is shown, if any.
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
   * The last mood that followed from the portfolio's change, without previews and fixed moods. It is kept while the
   * change is near the border to another mood, so that the mood doesn't switch back and forth.
   */
  let marketMood: Mood | null = null;
  /** Whether the portfolio's change has led to a new mood for which a notice may still have to be shown. */
  let isNoticePending = false;
  let previewUntil = 0;
  let cancelPreview: (() => void) | undefined;

  /** Ends a running preview without choosing a new mood. Also called when the theme is deactivated. */
  function dropPreview(): void {
    cancelPreview?.();
    cancelPreview = undefined;
    state.preview = null;
  }

  /**
   * Returns whether the user is previewing a mood or has fixed one, so that the shown mood says nothing about the
   * portfolio.
   */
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
    const mood = chosen ?? (marketMood = getMoodOfChange(state.ret, sens, marketMood));
    const own = isOwn();
    state.mode = mood;
    options.show(mood, own ? getTypicalChange(mood, sens) : state.ret);
    if (mood !== before || own) isNoticePending = before !== null && !quiet && !own;
    if (!quiet) showPendingNotice();
    if (mood !== before && !state.preview) options.onChange();
  }

  /** Previews a mood for `ms` milliseconds. Any value that isn't a mood ends a running preview. */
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

  /**
   * Stores the portfolio's change today, from which the next `recompute` chooses the mood. Also called while the theme
   * isn't active.
   */
  function setTodayChange(ret: number | null | undefined): void {
    state.ret = isFiniteNumber(ret) ? ret : null;
  }

  return { state, isOwn, setTodayChange, recompute, preview, dropPreview };
}
