/**
 * The base of every theme with a mood: its settings, the choice of the mood, previews, notices and the attributes on
 * the page's root. The module on `QZ` is `{ ...createTheme(definition).face, icon, … }`; it is small and always loaded.
 * The code that draws is loaded later, see `Painter`.
 */
import { hasUnclosedDays } from '../../app/days/pending-today-change';
import { calculateTodayChange } from '../../app/kit/today-change';
import { skin } from '../../app/look/skins';
import { displayCur } from '../../app/rates/display-currency';
import { engine } from '../../diary/engine';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { pct } from '../../foundation/text/numbers';
import { hiddenWin } from '../../foundation/ui/motion/frames';
import { goesWith, isMood, MODES, type Mood } from '../mood/moods';
import { rangeText } from '../mood/range-text';
import { createAct } from './act';
import { clock } from './clock';
import { createDirector } from './director';
import { mark, type Marks } from './marks';
import type { Budget, Cue, MoodPainter, Stage } from './painter';
import { MOOD_DEFAULTS, type MoodSettings, powerFactor, type ThemeKey, themeSettings } from './settings';
import { showStatusToast } from '../../foundation/ui/toasts';

/** Everything in which one theme differs from the others. */
export interface Script<Own, Brush extends MoodPainter> {
  skin: string;
  /** The name of the theme's record in the settings; `defaults` are the fields that only this theme has. */
  key: ThemeKey;
  defaults: Own;
  /** Phrases to translate. {p} in a notice is today's change. */
  NAMES: Readonly<Record<Mood, string>>;
  DESC: Readonly<Record<Mood, string>>;
  toasts: { gold: string; storm: string; ms: number };
  /** The factor for the animation strength "soft", if it isn't 0.55. */
  soft?: number;
  /** Whether the theme's own switch lets the mood show. Without it there is no notice and no badge. */
  showsMood?(settings: Own): boolean;
  /**
   * The attributes for the style sheets. They are set with every decision on the mood and removed when the theme is
   * deactivated.
   */
  marks(settings: Own, mood: Mood): Marks;
  painter?: {
    budget: Budget;
    load(): Promise<{ paint(stage: Stage, moodState: Cue<Own & MoodSettings>): Brush }>;
  };
  /**
   * For what the module itself shows on the page: called after each decision on the mood, and when the theme is
   * deactivated.
   */
  shown?(mood: Mood): void;
  left?(): void;
}

const FAST_BLEND_MS = 2500;

/**
 * A mood label that was replaced by the calm one returns only above this change (0.1 %). Otherwise it would come and go
 * with every price near zero.
 */
const TAG_RETURNS_AT = 0.001;

/** Whether this build of the app shows no notices of the mood. */
const silenced = (): boolean => Boolean((globalThis as { QZ_NO_MOOD_TOAST?: unknown }).QZ_NO_MOOD_TOAST);

/** Creates a theme with a mood. `face` holds the members of its module on `QZ`. */
export function createTheme<Own extends object, Brush extends MoodPainter = MoodPainter>(
  definition: Script<Own, Brush>,
) {
  const defaults = { ...MOOD_DEFAULTS, ...definition.defaults };
  const cfg = (): Own & MoodSettings => themeSettings(definition.key, defaults);
  const showsMood = (): boolean => definition.showsMood?.(cfg()) ?? true;
  let fastUntil = 0;
  let liveView: LiveView | null = null;
  /** The portfolio and the day of the last change that was received. */
  let lastPortfolioAndDay = '';
  /** The mood whose label stands above the portfolio's total. */
  let labelMood: Mood = 'clouds';

  const moodState = {
    cfg,
    mood: 'clouds' as Mood,
    change: null as number | null,
    get ret(): number | null {
      return liveView ? calculateTodayChange(liveView, displayCur()).ret : 0;
    },
    power: 1,
    get fast() {
      return clock.now() < fastUntil;
    },
  };

  const { painter } = definition;
  const activation = createAct<Brush>({
    ...(painter && {
      painter: {
        budget: painter.budget,
        load: () => painter.load().then((module) => (stage: Stage) => module.paint(stage, moodState)),
      },
    }),
    joined: (brush) => brush.show?.(),
    left() {
      moodSelector.dropPreview();
      definition.left?.();
    },
  });

  /**
   * The mood for the label. If the mood contradicts the change shown below it (which may be in another currency), the
   * label is that of a calm day.
   */
  function getLabelMood(mood: Mood): Mood {
    const { ret } = moodState;
    if (moodSelector.isOwn()) return mood;
    const gaveWay = mood === moodState.mood && mood !== labelMood;
    if (gaveWay && (ret === null || Math.abs(ret) < TAG_RETURNS_AT)) return labelMood;
    return ret === null || goesWith(mood, ret) ? mood : 'clouds';
  }

  const moodSelector = createDirector(
    {
      settings: cfg,
      show(mood, change) {
        labelMood = getLabelMood(mood);
        Object.assign(moodState, { mood, change });
        mark(definition.marks(cfg(), mood));
        definition.shown?.(mood);
        activation.tell((brush) => brush.show?.());
      },
      announce(mood) {
        if (!showsMood() || hiddenWin() || silenced() || QZ.setup?.isOpen()) return false;
        // On a diary's first day the change is the market's, not the user's. While earlier days aren't closed, the
        // change spans several days.
        if (!liveView || !engine.lastClosed() || hasUnclosedDays(liveView.d)) return false;
        const { ret } = moodState;
        if (ret === null || !goesWith(mood, ret)) return false;
        showStatusToast(
          T(definition.toasts[mood], { p: pct(ret) }),
          mood === 'gold' ? 'ok' : 'err',
          definition.toasts.ms,
        );
        return true;
      },
      // When the app is unlocked, the day may be another one, or today's change not known yet.
      waits: () => Boolean(QZ.lock?.isLocked()) || moodState.ret === null,
      changed: () => QZ.emit('weather'),
    },
    clock,
  );

  function recompute(quiet = false): void {
    if (activation.isOn()) moodSelector.recompute(quiet);
  }

  function apply(): void {
    if (skin().id !== definition.skin) return activation.leave();
    const { power } = cfg();
    moodState.power = powerFactor(power, definition.soft);
    activation.enter(power === 'off');
    recompute(true);
  }

  function preview(mood: unknown, ms?: number, snap = false): void {
    if (!activation.isOn()) return;
    fastUntil = clock.now() + FAST_BLEND_MS;
    moodSelector.preview(mood, ms || undefined);
    if (isMood(mood)) activation.tell((brush) => brush.preview?.(mood, snap));
  }

  function onLive(live: LiveView | null | undefined): void {
    liveView = live ?? null;
    const ret = liveView && moodState.ret !== null ? liveView.ret : null;
    const of = [engine.get()?.pfId, liveView?.d].join();
    // The mood of a day stays while today's change is unknown for a moment. For another day or portfolio it is decided
    // anew.
    if (ret !== null || of !== lastPortfolioAndDay) moodSelector.hear(ret);
    lastPortfolioAndDay = of;
    recompute();
  }
  QZ.on('live', onLive);
  QZ.on('lock:open', () => recompute());

  const face = {
    MODES,
    NAMES: definition.NAMES,
    DESC: definition.DESC,
    rangeText,
    cfg,
    /** The mood that is shown now. */
    mode: (): Mood => moodState.mood,
    active: activation.isOn,
    /** The mood for the icon in the page's header; null if the theme shows none. */
    badgeMode: (): Mood | null => (activation.isOn() && showsMood() ? moodState.mood : null),
    /** The mood whose label stands above the portfolio's total. */
    tagMode: (): Mood => labelMood,
    /** The theme's state in figures, for tests and for the settings page. */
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
    /** Draws a frame, since something on the page has changed. */
    wake: (): void => activation.tell(),
    splash: activation.splash,
    splashProgress: (share: number): void => activation.painter()?.splashProgress?.(share),
    splashEnd: activation.splashEnd,
  };

  /**
   * `tell` calls the painter and then draws a frame, for members that the module adds (`drop`, `setClock`). `painter`
   * only reads from it.
   */
  return { face, tell: activation.tell, painter: activation.painter };
}

/** The members that every theme with a mood has on `QZ`; the themes page and the mood sheet use them. */
export type ThemeFace = ReturnType<typeof createTheme<object>>['face'];
