/**
 * The base of every theme with a mood: settings, the decision, previews, the toast and the marks on the root. A theme's face
 * is `{ ...createTheme(script).face, icon, … }`, small and always loaded. What draws comes late: `painter.ts` says how.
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

export interface Script<Own, Brush extends MoodPainter> {
  skin: string;
  /** Of its record in the settings, and the fields that this theme adds to it. */
  key: ThemeKey;
  defaults: Own;
  /** Phrases to translate. A toast's {p} is the day's change. */
  NAMES: Readonly<Record<Mood, string>>;
  DESC: Readonly<Record<Mood, string>>;
  toasts: { gold: string; storm: string; ms: number };
  /** The factor of the power "soft", where it isn't 0.55. */
  soft?: number;
  /** Whether its own switch lets the mood show; without it there is no toast and no badge. */
  showsMood?(settings: Own): boolean;
  /** Set at every decision, taken away when the theme goes off. */
  marks(settings: Own, mood: Mood): Marks;
  painter?: {
    budget: Budget;
    load(): Promise<{ paint(stage: Stage, cue: Cue<Own & MoodSettings>): Brush }>;
  };
  /** For what the face itself keeps on the page: after each decision, and when the theme has gone off. */
  shown?(mood: Mood): void;
  left?(): void;
}

const FAST_BLEND_MS = 2500;

/** The day's change with which a tag that has given way comes back: around nothing it would else do so with every price. */
const TAG_RETURNS_AT = 0.001;

/** A special build may keep the moods from speaking. */
const silenced = (): boolean => Boolean((globalThis as { QZ_NO_MOOD_TOAST?: unknown }).QZ_NO_MOOD_TOAST);

export function createTheme<Own extends object, Brush extends MoodPainter = MoodPainter>(script: Script<Own, Brush>) {
  const defaults = { ...MOOD_DEFAULTS, ...script.defaults };
  const cfg = (): Own & MoodSettings => themeSettings(script.key, defaults);
  const showsMood = (): boolean => script.showsMood?.(cfg()) ?? true;
  let fastUntil = 0;
  let day: LiveView | null = null;
  /** The portfolio and the day that were heard of last. */
  let heardOf = '';
  /** Whose tag stands over the total. */
  let tagged: Mood = 'clouds';

  const cue = {
    cfg,
    mood: 'clouds' as Mood,
    change: null as number | null,
    get ret(): number | null {
      return day ? calculateTodayChange(day, displayCur()).ret : 0;
    },
    power: 1,
    get fast() {
      return clock.now() < fastUntil;
    },
  };

  const { painter } = script;
  const act = createAct<Brush>({
    ...(painter && {
      painter: {
        budget: painter.budget,
        load: () => painter.load().then((module) => (stage: Stage) => module.paint(stage, cue)),
      },
    }),
    joined: (brush) => brush.show?.(),
    left() {
      director.dropPreview();
      script.left?.();
    },
  });

  /** A tag that goes another way than the change below it gives way to the calm one, which goes with all. */
  function tagFor(mood: Mood): Mood {
    const { ret } = cue;
    if (director.isOwn()) return mood;
    const gaveWay = mood === cue.mood && mood !== tagged;
    if (gaveWay && (ret === null || Math.abs(ret) < TAG_RETURNS_AT)) return tagged;
    return ret === null || goesWith(mood, ret) ? mood : 'clouds';
  }

  const director = createDirector(
    {
      settings: cfg,
      show(mood, change) {
        tagged = tagFor(mood);
        Object.assign(cue, { mood, change });
        mark(script.marks(cfg(), mood));
        script.shown?.(mood);
        act.tell((brush) => brush.show?.());
      },
      announce(mood) {
        if (!showsMood() || hiddenWin() || silenced() || QZ.setup?.isOpen()) return false;
        // On a diary's first day the change is the market's, and while earlier days are open it is that of several.
        if (!day || !engine.lastClosed() || hasUnclosedDays(day.d)) return false;
        const { ret } = cue;
        if (ret === null || !goesWith(mood, ret)) return false;
        showStatusToast(T(script.toasts[mood], { p: pct(ret) }), mood === 'gold' ? 'ok' : 'err', script.toasts.ms);
        return true;
      },
      // When the lock opens, the day may be another, or its change not known yet.
      waits: () => Boolean(QZ.lock?.isLocked()) || cue.ret === null,
      changed: () => QZ.emit('weather'),
    },
    clock,
  );

  function recompute(quiet = false): void {
    if (act.isOn()) director.recompute(quiet);
  }

  function apply(): void {
    if (skin().id !== script.skin) return act.leave();
    const { power } = cfg();
    cue.power = powerFactor(power, script.soft);
    act.enter(power === 'off');
    recompute(true);
  }

  function preview(mood: unknown, ms?: number, snap = false): void {
    if (!act.isOn()) return;
    fastUntil = clock.now() + FAST_BLEND_MS;
    director.preview(mood, ms || undefined);
    if (isMood(mood)) act.tell((brush) => brush.preview?.(mood, snap));
  }

  function onLive(live: LiveView | null | undefined): void {
    day = live ?? null;
    const ret = day && cue.ret !== null ? day.ret : null;
    const of = [engine.get()?.pfId, day?.d].join();
    // The mood of a day stays while nobody knows its change for a moment; that of another day or portfolio has gone.
    if (ret !== null || of !== heardOf) director.hear(ret);
    heardOf = of;
    recompute();
  }
  QZ.on('live', onLive);
  QZ.on('lock:open', () => recompute());

  const face = {
    MODES,
    NAMES: script.NAMES,
    DESC: script.DESC,
    rangeText,
    cfg,
    mode: (): Mood => cue.mood,
    active: act.isOn,
    badgeMode: (): Mood | null => (act.isOn() && showsMood() ? cue.mood : null),
    tagMode: (): Mood => tagged,
    state: () => ({ on: act.isOn(), ...director.state, power: cue.power, src: cfg().src, ...act.state() }),
    apply,
    recompute,
    preview,
    onLive,
    wake: (): void => act.tell(),
    splash: act.splash,
    splashProgress: (share: number): void => act.painter()?.splashProgress?.(share),
    splashEnd: act.splashEnd,
  };

  /** `tell` reaches the painter for a face's own members (`drop`, `setClock`); `painter` only looks at it. */
  return { face, tell: act.tell, painter: act.painter };
}

/** What the themes page and the mood sheet ask of any of them. */
export type ThemeFace = ReturnType<typeof createTheme<object>>['face'];
