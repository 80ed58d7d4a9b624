/*
 * Runs the traffic for many simulated frames with seeded random numbers, so that each run gives
 * the same cars. The avenue is checked for sudden appearances, collisions and jams, then as a
 * still picture. The last tests cover the cutting of outlines near the camera and the street
 * behind the arch.
 */
import { expect, test } from 'vitest';
import { createSeededRandom } from '../../scene/seeded-random';
import { fitCamera } from '../pictured/fit';
import { projectOutline, getTopEdge } from './models';
import { clearForeground, createRoads, getVehicleOpacity, stepAvenue, stepStreet } from './roads';

const sight = { cam: fitCamera('nevsky', 1440, 900, 360), height: 900 };

test('vehicles appear only out of sight, never drive through each other, and never jam', () => {
  const roads = createRoads(createSeededRandom(7));
  // The first step fills the avenue with cars at any distance. They count as known, since only
  // later arrivals must come in unseen.
  stepAvenue(roads, sight, 1, 0);
  const known = new Set(roads.avenue);
  let popped = 0;
  let closest = Infinity;
  for (let frame = 0; frame < 6000; frame++) {
    // The power rises after 100 frames, so the avenue also has to grow from 12 cars to 16.
    stepAvenue(roads, sight, frame < 100 ? 1 : 1.6, 0.1);
    const driving = roads.avenue.filter(({ wait }) => !wait);
    for (const car of driving) {
      if (
        !known.has(car) &&
        getVehicleOpacity(car.z0) > 0 &&
        getTopEdge(sight.cam, { ...car, z: car.z0 }) < sight.height
      )
        popped++;
      known.add(car);
      const lane = driving.filter((other) => other !== car && Math.abs(other.x - car.x) < 1);
      closest = Math.min(closest, ...lane.map((other) => Math.abs(other.z - car.z)));
    }
  }
  expect([popped, roads.avenue.length]).toEqual([0, 16]);
  expect(closest).toBeGreaterThan(9);
  // Ids count up from 1, so a car stuck in a jam would still have a low one after these 600
  // seconds.
  expect(Math.min(...roads.avenue.map(({ id }) => id))).toBeGreaterThan(100);
});

test('a street without animation shows no vehicle that is cut by the window’s edge', () => {
  let shown = 0;
  let cut = 0;
  for (let seed = 1; seed <= 20; seed++) {
    const roads = createRoads(createSeededRandom(seed));
    stepAvenue(roads, sight, 0, 0);
    clearForeground(roads, sight);
    const visible = roads.avenue.filter(({ wait }) => !wait);
    shown += visible.length;
    cut += visible.filter(({ x, z }) => sight.cam.P([x, 0, z + 2])[1] > sight.height).length;
  }
  // At power 0 each of the 20 seeds makes 5 cars. Requiring more than 40 of the 100 to stay
  // visible prevents a pass by hiding them all.
  expect([shown > 40, cut]).toEqual([true, 0]);
});

test('an outline that passes under the camera is cut at the near plane', () => {
  const [, y, z] = sight.cam.eye;
  const strip = (from: number, to: number) =>
    projectOutline(sight.cam, [
      [0, y - 1, from],
      [1, y - 1, from],
      [1, y - 1, to],
      [0, y - 1, to],
    ]);
  // A larger z is nearer the viewer, so this strip lies wholly behind the eye and nothing is left.
  expect(strip(z + 1, z + 5)).toEqual([]);
  // The strip is 1 m below the eye and is cut 0.8 m ahead of it, which puts its lowest edge f /
  // 0.8 below the horizon. The precision of -1 allows an error of 5 pixels.
  expect(Math.max(...strip(z - 5, z + 5).map(([, down]) => down))).toBeCloseTo(
    sight.cam.horizon + sight.cam.f / 0.8,
    -1,
  );
});

test('cars keep passing the yard’s arch, at most two at a time', () => {
  const roads = createRoads(createSeededRandom(3));
  const [counts, passed] = [new Set<number>(), new Set<object>()];
  for (let frame = 0; frame < 3000; frame++) {
    stepStreet(roads, 1.6, 0.1);
    counts.add(roads.street.length);
    // The set counts cars by identity, which works because `stepStreet` moves the same objects
    // from frame to frame.
    for (const car of roads.street) passed.add(car);
  }
  expect([Math.max(...counts), passed.size > 30]).toEqual([2, true]);
});
