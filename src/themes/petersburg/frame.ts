/** Draws one frame: the prepared layers, and what moves between and in front of them. */
import { formatColour } from '../scene/colours';
import type { SceneView } from '../scene/backdrop-text';
import { drawFlash, drawFog, drawGull, drawLightning, drawRain, drawSmoke, drawSparks } from './life/air';
import { getCloudColour, createClouds } from './life/clouds';
import { drawGround } from './life/ground';
import { drawBoats, drawTorches } from './life/river';
import { fillRectangle } from './life/strokes';
import { drawRays } from './life/sun';
import { drawWater } from './life/water';
import type { CityLife } from './life/world';
import { drawCanal } from './pictured/canal';
import { drawStreetFlood } from './pictured/street-flood';
import { createVessel, type Vessels } from './pictured/vessel';
import { drawYard } from './pictured/yard';
import { type CityFrame, copySurface, type PicturedCity, type CityScene } from './scene';
import { drawAvenue, drawStreet } from './traffic/draw';
import type { Roads } from './traffic/roads';
import { hasWater, isRiverView } from './walls';

/**
 * Returns the function that draws a frame. `onLoaded` is called when the pictures of a boat that an earlier frame
 * lacked have loaded or failed.
 */
export function createFramePainter(world: CityLife, roads: Roads, onLoaded: () => void) {
  const drawClouds = createClouds();
  const vessels: Vessels = { ship: createVessel('ship', onLoaded), tram: createVessel('tram', onLoaded) };

  function drawPictured(frame: CityFrame, { cam, city, canal }: PicturedCity, flowing: boolean): void {
    const { wall } = frame.scene;
    drawLightning(frame, world);
    drawSparks(frame, world.sparks);
    if (wall === 'bridge') drawBoats(frame, world, vessels);
    if (canal) drawCanal(frame, canal, flowing);
    copySurface(frame.pen, city);
    drawRays(frame);
    if (wall === 'nevsky') drawAvenue(frame, cam, roads.avenue);
    if (wall === 'nevsky' || wall === 'palace') drawStreetFlood(frame);
    if (wall !== 'yard') return;
    drawStreet(frame, cam, roads.street);
    drawYard(frame, cam);
  }

  return function compose(frame: CityFrame, flowing: boolean): void {
    const { pen, scene } = frame;
    const { wall, pictured, drawn } = scene;
    copySurface(pen, scene.back);
    if (!pictured) drawRays(frame);
    drawClouds(frame, world.clouds);
    if (pictured) drawPictured(frame, pictured, flowing);
    if (drawn) drawGround(frame, drawn, world);
    if (hasWater(wall)) drawWater(frame, world.bridge ?? 0);
    if (wall === 'neva' || (wall === 'bridge' && drawn)) drawBoats(frame, world, vessels);
    if (isRiverView(wall)) drawTorches(frame);
    drawFog(frame);
    drawSmoke(frame, world.smoke);
    for (const gull of world.gulls)
      drawGull(pen, gull, scene.light ? 'rgba(40, 46, 58, 0.75)' : 'rgba(235, 235, 232, 0.85)');
    if (!pictured) drawSparks(frame, world.sparks);
    drawRain(frame, world.drops);
    drawFlash(frame, world.flash);
  };
}

/**
 * Returns two versions of the scene, from which the colours of the page's text are chosen: one without moving clouds,
 * and one with clouds everywhere in the sky.
 */
export function listSceneViews(scene: CityScene): SceneView[] {
  const { weather, pictured, width, height } = scene;
  return [0, 1 - (1 - weather.cloud) ** 3].map((cover) => (pen) => {
    const frame = { pen, scene, cur: weather, t: 0 };
    copySurface(pen, scene.back);
    fillRectangle(pen, formatColour(getCloudColour(scene), cover), 0, 0, width, height);
    if (pictured) copySurface(pen, pictured.city);
    drawRays(frame);
    drawFog(frame);
  });
}
