/** The stadium is baked once and copied in each frame, with what moves drawn over it. Between two plays the loop sleeps. */
import { followHero } from '../scene/hero';
import { createOpenText } from '../scene/open-text';
import type { Pen } from '../sky/brush';
import { blend } from '../stage/blend';
import type { Cue, MoodPainter, Stage } from '../stage/painter';
import { album, PLAYERS, variants } from './album';
import { stadiumCamera } from './camera';
import { drawLife } from './compose';
import { createRedEdge, STRONGEST_EDGE } from './draw-weather';
import { atRest, fpsWanted } from './life';
import { dayPart } from './match-time';
import { cheer, stepFans } from './match/fans';
import { type Moment, startPlay, stepMatch, turnTo } from './match/match';
import type { PlayKind } from './match/plays';
import { createSplash } from './splash';
import { type Baked, createBackdrop } from './stadium/backdrop';
import type { Layout } from './stadium/screen';
import { stepDownpour, TARGETS } from './weather';

export interface FootballSettings {
  crowd: boolean;
  score: boolean;
  time: string;
}

export type FootballPainter = ReturnType<typeof paint>;

const SHARPEST = 1.5;

/** What has been played since the page was opened. */
const played = { goal: 0, shot: 0, concede: 0, card: 0, bursts: 0, flashes: 0, bolts: 0 };
const dice: Pick<Moment, 'random' | 'count'> = { random: Math.random, count: (what) => void played[what]++ };

/** The weather counts for a bake in twentieths, so that its last slow steps cause none. */
const coarse = (strength: number): number => Math.round(20 * strength) / 20;

export function paint(stage: Stage, cue: Cue<FootballSettings>) {
  const surface = stage.surface('fb-back', SHARPEST);
  surface.canvas.id = 'fb-back';
  const backdrop = createBackdrop(SHARPEST, stage.kick);
  const redEdge = createRedEdge();
  // A crowd takes a shade well, and would be wiped out by a pale haze.
  const openText = createOpenText(stage, 'dark');
  const hero = followHero(() => {
    backdrop.hurry();
    stage.kick();
  });
  let mood = cue.mood;
  let life = atRest('clouds');
  let splash: ReturnType<typeof createSplash> | null = null;
  let progress = 0;
  let shouted: Layout | undefined;
  /** The surface no longer shows what is; the page's open text may have moved. */
  let stale = true;
  let textMoved = true;

  const time = () => dayPart(cue.cfg().time, stage.light);
  const wanted = (): number => fpsWanted(life, mood, cue.power, cue.cfg().crowd);
  /** The match begins when the splash lets it be seen. */
  const behindSplash = (): boolean => splash !== null && progress < 1;

  function build(now: number): Baked | null {
    const camera = stadiumCamera(stage.width, stage.height, hero.bottom());
    const setting = { camera, mood, time: time(), dark: coarse(life.weather.dark), rain: coarse(life.weather.rain) };
    if (backdrop.update(now, setting, cue.ret)) stale = textMoved = true;
    return backdrop.baked();
  }

  function copyBackdrop(pen: Pen): void {
    pen.drawImage(backdrop.canvas, 0, 0, stage.width, stage.height);
  }

  function chooseInks(baked: Baked): void {
    function reddest(pen: Pen): void {
      redEdge.draw(pen, baked.camera, STRONGEST_EDGE);
    }
    openText.read(baked.key, baked.mood === 'storm' ? [copyBackdrop, reddest] : [copyBackdrop]);
    textMoved = false;
  }

  function drawStadium(t: number): void {
    const baked = backdrop.baked();
    if (!baked) return;
    if (textMoved) chooseInks(baked);
    if (!stale) return;
    stale = false;
    const { ctx: pen } = surface;
    copyBackdrop(pen);
    // Until it is baked for a new size, the stadium is stretched, and all that plays in it.
    pen.save();
    pen.scale(stage.width / baked.camera.width, stage.height / baked.camera.height);
    shouted = drawLife(pen, { baked, life, redEdge, t, power: cue.power, crowd: cue.cfg().crowd });
    pen.restore();
    stage.mark({ 'data-place': 'live' });
  }

  function step(dt: number, now: number): void {
    stale ||= !behindSplash() && wanted() > 0;
    blend(life.weather, TARGETS[mood], dt * (cue.fast ? 2.5 : 0.8), 0.01);
    splash?.step(progress, dt);
    const baked = build(now);
    if (!baked || behindSplash()) return;
    const { match, fans, downpour, weather } = life;
    const { camera } = baked;
    const moment = { ...dice, dt, now, mood, power: cue.power };
    if (stepMatch(match, moment)) cheer(fans, camera, moment);
    stepFans(fans, match, { camera, heads: cue.cfg().crowd ? baked.heads : [] }, moment);
    stepDownpour(downpour, weather, camera, moment);
  }

  function endSplash(): void {
    splash?.remove();
    splash = null;
  }

  const painter: MoodPainter = {
    longestStep: 0.1,
    rate: () => (splash ? 60 : wanted()),
    step,
    draw(now) {
      drawStadium(now / 1000);
      splash?.draw(progress, now / 1000);
    },
    nextEvent() {
      const moments = [life.match.nextAt, backdrop.dueAt()].filter((moment) => moment !== null);
      return moments.length ? Math.min(...moments) : null;
    },
    still(now) {
      life = atRest(mood);
      backdrop.hurry();
      build(now);
      drawStadium(0);
      splash?.still();
    },
    show() {
      textMoved = true;
      if (mood === cue.mood) return;
      mood = cue.mood;
      turnTo(life.match, mood);
      backdrop.hurry();
      stale = true;
    },
    preview() {
      life.match.nextAt = null;
    },
    apply() {
      album.get(PLAYERS);
      backdrop.hurry();
      stale = true;
    },
    resize() {
      life.downpour.drops = [];
      stale = textMoved = true;
    },
    splash(host) {
      // One that fades already isn't worth a picture.
      if (splash || host.classList.contains('hide')) return;
      splash = createSplash(host, stage.kick);
    },
    splashProgress(share) {
      progress = share;
    },
    splashEnd: endSplash,
    remove() {
      endSplash();
      hero.stop();
      backdrop.free();
      redEdge.free();
    },
  };

  return {
    ...painter,
    start(kind: PlayKind): void {
      if (!stage.reduced) startPlay(life.match, kind, dice);
    },
    pageChanged(): void {
      textMoved = true;
    },
    settled: (): boolean => album.get(PLAYERS) !== null && !backdrop.loading(variants(mood, time())),
    report() {
      const { weather, match, fans, downpour } = life;
      const baked = backdrop.baked();
      return {
        cur: weather,
        time: time(),
        play: match.play?.kind ?? null,
        celebrate: match.celebration !== null,
        conceded: match.celebration?.conceded ?? false,
        flashes: fans.flashes.length,
        sparks: fans.sparks.length,
        confetti: fans.confetti.length,
        drops: downpour.drops.length,
        stats: { ...played, ...backdrop.stats },
        ready: baked?.ready ?? false,
        pics: baked?.pictures.join() ?? '',
        screen: shouted ?? backdrop.layout(),
        screenRect: baked?.screen ?? null,
      };
    },
  };
}
