/** Petersburg behind the page: the baked city, and the life that the hour and the market's mood put into it. */
import { T } from '../../foundation/i18n';
import { followHero } from '../scene/hero';
import { createOpenText } from '../scene/open-text';
import { arrived, blend } from '../stage/blend';
import { clock } from '../stage/clock';
import type { Cue, MoodPainter, Stage } from '../stage/painter';
import { createComposer, viewsOf } from './frame';
import { target } from './levels';
import { type Custom, customsDue } from './life/customs';
import { pace } from './life/pace';
import { stepWorld } from './life/step';
import { calm, createWorld, fireGun, launchShip, type Place, salvo, sendGull } from './life/world';
import { linesOf, type Order, orderOf } from './order';
import type { Wall } from './pictures';
import { createSplash } from './splash/splash';
import { preload } from './supply';
import type { CityTime } from './time';
import { clearForeground, createRoads, stepAvenue, stepStreet } from './traffic/roads';
import { avenueReport } from './traffic/report';
import { createWallpaper, SHARPEST } from './wallpaper';
import { toast } from '../../foundation/ui/toasts';

/** What the theme's face knows. */
export interface Outlook {
  wall(): Wall;
  time(): CityTime;
  /** The time of day isn't fixed. */
  byTheClock(): boolean;
}

const PRELOAD_AFTER_MS = 2500;
const READ_TEXT_MS = 1500;
/** The longest sleeps, after which the sun has moved on: of the loop, and with motion off. */
const NAP_MS = 30_000;
const STILL_MS = 120_000;

/** It outlasts a painter: the gun doesn't fire again for a change of skin. */
const customsKept = new Map<Custom, number>();

export function paint(stage: Stage, cue: Cue<{ mood: boolean; graffiti: boolean; sens: string }>, outlook: Outlook) {
  const screen = stage.surface('spb-back', SHARPEST);
  screen.canvas.id = 'spb-back';
  const [world, roads] = [createWorld(Math.random), createRoads(Math.random)];
  const wallpaper = createWallpaper(stage, screen);
  const compose = createComposer(world, roads, stage.kick);
  const openText = createOpenText(stage);
  const hero = followHero(() => {
    hurry();
    stage.kick();
  });
  let targets = target('clouds');
  let [bakes, readAt, progress, head, gone] = [0, 0, 0, 0, false];
  let splash: ReturnType<typeof createSplash> | undefined;
  let cancelPreload: (() => void) | undefined;
  let cancelStill: (() => void) | undefined;

  const power = (): number => (stage.reduced ? 0 : cue.power);

  function place(): Place {
    const { width, height } = stage;
    const { wall = outlook.wall(), horizon = 0.6 * height } = wallpaper.scene() ?? {};
    return { wall, width, height, horizon, power: power() };
  }

  function order(time = outlook.time()): Order {
    const { width, height, light } = stage;
    const wall = outlook.wall();
    const own = { graffiti: wall === 'yard' && cue.cfg().graffiti, ripples: power() >= 1.5, small: false, head };
    return orderOf({ ...own, wall, width, height, light, lines: linesOf(height, hero.bottom()) }, time, world.cur);
  }

  function keepCustom(custom: Custom): void {
    if (custom === 'noon') {
      fireGun(world, place());
      return toast(T('Полдень: выстрел пушки с Нарышкина бастиона'), 'ok', 3200);
    }
    for (let count = 0; count < 3; count++) salvo(world, place());
    toast(T('С днём рождения, Петербург!'), 'ok', 3600);
  }

  function step(dt: number, now: number): void {
    blend(world.cur, targets, dt * (cue.fast ? 2.2 : 0.6));
    const time = outlook.time();
    if (wallpaper.check(order(time), now)) [bakes, readAt] = [bakes + 1, 0];
    for (const custom of customsDue(customsKept, time, outlook.byTheClock())) keepCustom(custom);
    const here = place();
    stepWorld(world, here, time, dt, now);
    const cam = wallpaper.scene()?.pictured?.cam;
    if (cam && here.wall === 'nevsky') stepAvenue(roads, { cam, height: here.height }, here.power, dt);
    if (cam && here.wall === 'yard') stepStreet(roads, here.power, dt);
  }

  function draw(now: number): void {
    const scene = wallpaper.scene();
    if (!scene) return;
    compose({ pen: screen.ctx, scene, cur: world.cur, t: now / 1000 }, power() > 0);
    wallpaper.drawFade(now);
    if (now < readAt) return;
    readAt = now + READ_TEXT_MS;
    openText.read(String(bakes), viewsOf(scene));
  }

  /** For what the person has just done. */
  function hurry(): void {
    wallpaper.oven.hurry();
    readAt = 0;
    head = Math.round(document.querySelector('#view')?.getBoundingClientRect().top ?? 0);
  }

  stage.loop(
    { rate: () => (splash ? 60 : 0), step() {}, draw: (now) => splash?.draw(progress, now) },
    { key: 'spb-splash', scrollCap: 60 },
  );

  const painter: MoodPainter = {
    longestStep: 0.1,
    step,
    draw,
    rate() {
      const { pictured, lit = 0 } = wallpaper.scene() ?? {};
      const stirring = {
        fading: wallpaper.fading(),
        turning: !arrived(world.cur, targets),
        canal: Boolean(pictured?.canal),
        lit,
      };
      return splash ? 0 : pace(world, place(), stirring);
    },
    nextEvent: () => Math.min(clock.now() + NAP_MS, world.next.gull ?? Infinity, wallpaper.oven.dueAt() ?? Infinity),
    still(now) {
      Object.assign(world.cur, targets);
      world.bridge = null;
      hurry();
      step(0, now);
      calm(world);
      const cam = wallpaper.scene()?.pictured?.cam;
      if (cam) clearForeground(roads, { cam, height: stage.height });
      draw(now);
      splash?.draw(1);
      cancelStill?.();
      cancelStill = stage.later(stage.kick, STILL_MS);
    },
    resize() {
      world.clouds = [];
      hurry();
    },
    apply() {
      hurry();
      cancelPreload?.();
      cancelPreload = stage.later(() => void preload(order(), () => !gone), PRELOAD_AFTER_MS);
    },
    show() {
      const { mood, sens } = cue.cfg();
      targets = target(mood ? cue.mood : null, cue.change, sens);
      // The first scene is the mood's own, so that a start fetches the pictures of one weather only.
      if (!wallpaper.scene() || splash) Object.assign(world.cur, targets);
      if (targets.gold && clock.now() >= world.next.ship) launchShip(world, place());
    },
    preview(mood, snap) {
      if (mood === 'gold') Object.assign(world, { ship: null, next: { ...world.next, salvo: null, ship: 0 } });
      if (snap) Object.assign(world.cur, targets);
      hurry();
    },
    splash(host) {
      if (!host.classList.contains('hide')) splash ??= createSplash(host, stage.kick);
    },
    splashProgress: (share) => void (progress = share),
    splashEnd() {
      splash?.remove();
      splash = undefined;
    },
    remove() {
      gone = true;
      for (const part of [wallpaper, splash]) part?.remove();
      hero.stop();
    },
    state() {
      const { cur, gulls, drops, sparks, ship, stats, bridge } = world;
      const { pictured, drawn } = wallpaper.scene() ?? {};
      return {
        cur,
        bridge,
        stats: { ...stats, bakes },
        sceneKey: wallpaper.oven.key(),
        ship: ship !== null,
        gulls: gulls.length,
        drops: drops.length,
        sparks: sparks.length,
        d3: Boolean(pictured),
        drawn: Boolean(drawn),
        leaves: Boolean(pictured?.leaves),
        cars: roads.avenue.length,
        yardCars: roads.street.length,
      };
    },
  };

  return {
    ...painter,
    hurry,
    gull: (): void => sendGull(world, place()),
    burst: (): void => salvo(world, place()),
    cannon: (): void => fireGun(world, place()),
    ready: (): boolean => wallpaper.ready(order()),
    avenue: () => avenueReport(roads, wallpaper.scene()),
    street: () => roads.street,
  };
}
