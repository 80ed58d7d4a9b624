/**
 * The shared part of every theme that shows the portfolio's mood, which is today's change sorted into five classes: the
 * settings, the choice of the mood, previews, notices and the attributes on the page's root. A theme's module on `QZ`
 * is `{ ...createMoodTheme(definition).face, icon, … }`; it is small and always loaded. The code that draws is loaded
 * later, see `Painter`. A new animated theme needs a folder with such a module and a `painter.ts`; `bulls/` is a short
 * example. Its settings are listed in `../page/sections.ts`, and a row in `tests/themes/animated-themes.ts` has its
 * contrast and its frame rate tested. Autumn and winter share `sky/`, and football and Petersburg share `scene/`.
 */
import { lock } from '../../account/lock';
import { hasUnclosedDaysBefore } from '../../app/days/pending-today-change';
import { calculateTodayChange } from '../../app/kit/today-change';
import { getActiveSkin } from '../../app/appearance/skins';
import { getDisplayCurrency } from '../../app/rates/display-currency';
import { engine } from '../../diary/engine';
import { getOpenPortfolioId } from '../../diary/opening/open-diary';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { emit, on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { formatPercent } from '../../foundation/text/numbers';
import { isWindowHidden } from '../../foundation/ui/motion/frames';
import { isMoodMatchingChange, isMood, MOODS, type Mood } from '../mood/moods';
import { describeMoodRange } from '../mood/range-text';
import { createThemeActivation } from './theme-activation';
import { browserClock } from './clock';
import { createMoodSelector } from './mood-selector';
import { setRootMarks, type RootMarks } from './root-marks';
import type { FrameBudget, MoodState, MoodPainter, Stage } from './painter';
import {
  DEFAULT_MOOD_SETTINGS,
  type MoodSettings,
  getAnimationFactor,
  type ThemeSettingsKey,
  getThemeSettings,
} from './settings';
import { showStatusToast } from '../../foundation/ui/toasts';

/** Everything in which one theme differs from the others. */
export interface ThemeDefinition<Own, Brush extends MoodPainter> {
  skin: string;
  /**
   * The name under which the theme's settings are stored. `defaults` holds the default values of the settings that only
   * this theme has.
   */
  key: ThemeSettingsKey;
  defaults: Own;
  /**
   * The moods' names and descriptions, and the notices of a strong rise (`gold`) and a crash (`storm`), all in Russian;
   * they are translated when they are shown. {p} in a notice stands for today's change, and `ms` is how long the notice
   * stays.
   */
  NAMES: Readonly<Record<Mood, string>>;
  DESC: Readonly<Record<Mood, string>>;
  toasts: { gold: string; storm: string; ms: number };
  /** The factor that weakens the animation when the user chooses the strength "soft". It is 0.55 if this is absent. */
  softFactor?: number;
  /**
   * Returns whether the theme's settings allow it to show the mood. If they don't, the theme shows no notice and no
   * icon in the page's header. If this function is absent, the mood is always shown.
   */
  isMoodShown?(settings: Own): boolean;
  /**
   * Returns the attributes and style properties that the page's root gets for the style sheets. They are updated each
   * time the mood is decided, and removed when the theme is deactivated.
   */
  getRootMarks(settings: Own, mood: Mood): RootMarks;
  painter?: {
    budget: FrameBudget;
    load(): Promise<{ paint(stage: Stage, moodState: MoodState<Own & MoodSettings>): Brush }>;
  };
  /**
   * Called each time the mood is decided, so that the theme can update what it shows on the page without its painter.
   * `onDeactivated` is called when the theme is deactivated, to remove that again.
   */
  onMoodShown?(mood: Mood): void;
  onDeactivated?(): void;
}

const FAST_BLEND_MS = 2500;

/**
 * If the mood's label was replaced by that of a calm day, because the mood contradicted today's change, it returns only
 * when the change is at least 0.1 %. Otherwise the label would keep switching while the change is near zero.
 */
const LABEL_RETURNS_AT = 0.001;

/** Returns whether the global `QZ_NO_MOOD_TOAST` switches off the notices of the mood, as most browser tests do. */
const areNoticesDisabled = (): boolean => Boolean((globalThis as { QZ_NO_MOOD_TOAST?: unknown }).QZ_NO_MOOD_TOAST);

/**
 * Creates a theme that shows the portfolio's mood. `face` in the result holds the members of the theme's module on
 * `QZ`.
 */
export function createMoodTheme<Own extends object, Brush extends MoodPainter = MoodPainter>(
  definition: ThemeDefinition<Own, Brush>,
) {
  const defaults = { ...DEFAULT_MOOD_SETTINGS, ...definition.defaults };
  const cfg = (): Own & MoodSettings => getThemeSettings(definition.key, defaults);
  const showsMood = (): boolean => definition.isMoodShown?.(cfg()) ?? true;
  let fastUntil = 0;
  let liveView: LiveView | null = null;
  /** The id of the portfolio and the day to which the last received change belongs, as one text. */
  let lastPortfolioAndDay = '';
  /** The mood whose label stands above the portfolio's total. */
  let labelMood: Mood = 'clouds';

  const moodState = {
    cfg,
    mood: 'clouds' as Mood,
    change: null as number | null,
    get ret(): number | null {
      return liveView ? calculateTodayChange(liveView, getDisplayCurrency()).ret : 0;
    },
    power: 1,
    get fast() {
      return browserClock.now() < fastUntil;
    },
  };

  const { painter } = definition;
  const activation = createThemeActivation<Brush>({
    ...(painter && {
      painter: {
        budget: painter.budget,
        load: () => painter.load().then((module) => (stage: Stage) => module.paint(stage, moodState)),
      },
    }),
    onPainterReady: (brush) => brush.show?.(),
    onDeactivated() {
      moodSelector.dropPreview();
      definition.onDeactivated?.();
    },
  });

  /**
   * Returns the mood whose label is shown above the portfolio's total. If `mood` contradicts the change shown below the
   * label, which may be in another currency, this is the mood of a calm day. A mood that the user previews or has fixed
   * is always returned as it is.
   */
  function getLabelMood(mood: Mood): Mood {
    const { ret } = moodState;
    if (moodSelector.isOwn()) return mood;
    const gaveWay = mood === moodState.mood && mood !== labelMood;
    if (gaveWay && (ret === null || Math.abs(ret) < LABEL_RETURNS_AT)) return labelMood;
    return ret === null || isMoodMatchingChange(mood, ret) ? mood : 'clouds';
  }

  const moodSelector = createMoodSelector(
    {
      settings: cfg,
      show(mood, change) {
        labelMood = getLabelMood(mood);
        Object.assign(moodState, { mood, change });
        setRootMarks(definition.getRootMarks(cfg(), mood));
        definition.onMoodShown?.(mood);
        activation.callPainter((brush) => brush.show?.());
      },
      showNotice(mood) {
        if (!showsMood() || isWindowHidden() || areNoticesDisabled() || QZ.setup?.isOpen()) return false;
        // No notice is shown on a diary's first day, because the change is the market's and not the user's, nor while
        // earlier days aren't closed, because the change then spans several days.
        if (!liveView || !engine.lastClosed() || hasUnclosedDaysBefore(liveView.d)) return false;
        const { ret } = moodState;
        if (ret === null || !isMoodMatchingChange(mood, ret)) return false;
        showStatusToast(
          T(definition.toasts[mood], { p: formatPercent(ret) }),
          mood === 'gold' ? 'ok' : 'err',
          definition.toasts.ms,
        );
        return true;
      },
      // A notice also waits while today's change is unknown, because another day may have begun while the app was
      // locked.
      shouldWait: () => lock.isLocked() || moodState.ret === null,
      onChange: () => emit('weather'),
    },
    browserClock,
  );

  function recompute(quiet = false): void {
    if (activation.isOn()) moodSelector.recompute(quiet);
  }

  function apply(): void {
    if (getActiveSkin().id !== definition.skin) return activation.leave();
    const { power } = cfg();
    moodState.power = getAnimationFactor(power, definition.softFactor);
    activation.enter(power === 'off');
    recompute(true);
  }

  function preview(mood: unknown, ms?: number, snap = false): void {
    if (!activation.isOn()) return;
    fastUntil = browserClock.now() + FAST_BLEND_MS;
    moodSelector.preview(mood, ms || undefined);
    if (isMood(mood)) activation.callPainter((brush) => brush.preview?.(mood, snap));
  }

  function onLive(live: LiveView | null | undefined): void {
    liveView = live ?? null;
    const ret = liveView && moodState.ret !== null ? liveView.ret : null;
    const of = [getOpenPortfolioId(), liveView?.d].join();
    // The mood of a day stays while today's change is unknown for a moment. For another day or portfolio it is decided
    // anew.
    if (ret !== null || of !== lastPortfolioAndDay) moodSelector.setTodayChange(ret);
    lastPortfolioAndDay = of;
    recompute();
  }
  on('live', onLive);
  on('lock:open', () => recompute());

  const face = {
    MODES: MOODS,
    NAMES: definition.NAMES,
    DESC: definition.DESC,
    rangeText: describeMoodRange,
    cfg,
    /** The mood that is shown now. */
    mode: (): Mood => moodState.mood,
    active: activation.isOn,
    /** The mood for the icon in the page's header; null if the theme shows none. */
    badgeMode: (): Mood | null => (activation.isOn() && showsMood() ? moodState.mood : null),
    /** The mood whose label stands above the portfolio's total. */
    tagMode: (): Mood => labelMood,
    /** Returns the theme's current state, for tests and for the themes page. */
    state: () => ({
      on: activation.isOn(),
      ...moodSelector.state,
      power: moodState.power,
      src: cfg().src,
      ...activation.state(),
    }),
    apply,
    recompute,
    preview,
    onLive,
    /** Restarts the animation, which stops while a sheet covers the page or the window is hidden. */
    wake: (): void => activation.callPainter(),
    splash: activation.splash,
    splashProgress: (share: number): void => activation.painter()?.splashProgress?.(share),
    splashEnd: activation.splashEnd,
  };

  /**
   * A theme's module uses `callPainter` and `painter` for the members that it adds to `face`. `callPainter` passes the
   * painter to a function and then draws a frame. `painter` returns the painter if it is loaded, for reading its
   * values.
   */
  return { face, callPainter: activation.callPainter, painter: activation.painter };
}

/** The members that every theme with a mood has on `QZ`; the themes page and the mood sheet use them. */
export type ThemeModule = ReturnType<typeof createMoodTheme<object>>['face'];
