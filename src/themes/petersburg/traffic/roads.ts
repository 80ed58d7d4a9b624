/** Moves the vehicles on the pictured avenue and on the street behind the courtyard's arch. */
import { clamp } from '../../../foundation/helpers';
import { randomBetween, pickRandom, type Random } from '../../stage/random';
import type { CityCamera } from '../pictured/fit';
import { getVehicleModel, getTopEdge, type Vehicle } from './models';

export interface AvenueCar extends Vehicle {
  id: number;
  /** Whether the car drives away from the viewer. */
  away: boolean;
  /**
   * `z0` is the z at which the car first appeared. `near` is the z at which it is hidden below the window's lower edge.
   */
  z0: number;
  near: number;
  /** The car's speed in metres per second when no other car is in the way. */
  v0: number;
  /** Whether the car is hidden and stands still until its lane has room. */
  wait: boolean;
}

export interface Roads {
  random: Random;
  avenue: AvenueCar[];
  /**
   * Identifies the camera and the window's height for which the avenue was filled with cars. When they change, it is
   * filled again.
   */
  filledFor: string;
  made: number;
  street: Vehicle[];
  /** The seconds until the next car may appear on the street behind the arch. */
  arrival: number;
}

/** The camera that shows the avenue, and the window's height. */
interface Sight {
  cam: CityCamera;
  height: number;
}

const FAR_END = -430;
const CAR_PAINTS = ['white', 'black', 'silver', 'red', 'blue', 'white', 'silver', 'black', 'taxi'] as const;

export function createRoads(random: Random): Roads {
  return { random, avenue: [], filledFor: '', made: 0, street: [], arrival: randomBetween(random, 1, 4) };
}

/**
 * Returns a vehicle's opacity, from 0 to 1. Vehicles fade in or out over the 70 m of the avenue that are farthest from
 * the viewer.
 */
export const getVehicleOpacity = (z: number): number => clamp((z - FAR_END) / 70, 0, 1);

function nearEnd(vehicle: Vehicle, { cam, height }: Sight): number {
  const hidden = (z: number): boolean => getTopEdge(cam, { ...vehicle, z }) > height + 4;
  let far = FAR_END;
  let near = cam.eye[2] + getVehicleModel(vehicle).halfLength + 2;
  // 13 halvings give a precision of 10 cm.
  for (let round = 0; round < 13; round++) {
    const middle = (far + near) / 2;
    if (hidden(middle)) near = middle;
    else far = middle;
  }
  return near;
}

const sameLane = (car: Vehicle, other: Vehicle): boolean => other !== car && Math.abs(other.x - car.x) < 1;

function laneIsFree({ avenue }: Roads, car: AvenueCar): boolean {
  // If two cars wait at the same place, the first one starts; otherwise both would wait forever.
  const inTheWay = (other: AvenueCar): boolean => !other.wait || other.id < car.id;
  return !avenue.some((other) => sameLane(car, other) && inTheWay(other) && Math.abs(other.z - car.z) < 16);
}

/**
 * Creates a car at the beginning of its lane. With `spread`, the car is placed anywhere on the avenue if there is room,
 * more often near the viewer.
 */
function newCar(roads: Roads, sight: Sight, spread: boolean): AvenueCar {
  const { random } = roads;
  const [away, inner] = [random() < 0.5, random() < 0.5];
  const kind = inner && random() < 0.18 ? 'bus' : pickRandom(random, CAR_PAINTS);
  const v = kind === 'bus' ? randomBetween(random, 7, 9) : randomBetween(random, 9, 13);
  const x = (away ? 1 : -1) * (inner ? 3 : 7) + randomBetween(random, -0.2, 0.2);
  const vehicle: Vehicle = { kind, x, z: 0, hx: 0, hz: away ? -1 : 1, v };
  const near = nearEnd(vehicle, sight);
  const car: AvenueCar = { ...vehicle, id: ++roads.made, away, near, v0: v, z0: 0, wait: false };
  car.z = near - (near - FAR_END) * random() ** 2;
  if (!spread || !laneIsFree(roads, car)) car.z = away ? near : FAR_END;
  car.wait = !laneIsFree(roads, car);
  car.z0 = car.z;
  return car;
}

function speedOf({ avenue }: Roads, car: AvenueCar): number {
  const gapTo = (other: AvenueCar): number => (other.z - car.z) * car.hz;
  const [leader] = avenue
    .filter((other) => sameLane(car, other) && !other.wait && gapTo(other) > 0 && gapTo(other) < 18)
    .toSorted((a, b) => gapTo(a) - gapTo(b));
  return leader ? Math.min(car.v0, leader.v * (gapTo(leader) < 11 ? 0.8 : 1)) : car.v0;
}

export function stepAvenue(roads: Roads, sight: Sight, power: number, dt: number): void {
  const { avenue } = roads;
  const { f, gx, gy } = sight.cam;
  const key = [f, gx, gy, sight.height].map(Math.round).join();
  if (key !== roads.filledFor) avenue.length = 0;
  roads.filledFor = key;
  const wanted = power >= 1.5 ? 16 : power > 0 ? 12 : 5;
  const spread = avenue.length === 0;
  while (avenue.length < wanted) avenue.push(newCar(roads, sight, spread));
  avenue.length = wanted;

  for (const [slot, car] of avenue.entries()) {
    car.wait &&= !laneIsFree(roads, car);
    if (car.wait) continue;
    car.v = speedOf(roads, car);
    car.z += car.hz * car.v * dt;
    if (car.z < FAR_END - 2 || car.z > car.near + 1) avenue[slot] = newCar(roads, sight, false);
  }
}

/** Hides the vehicles that the window's lower edge would cut off, for a still picture. */
export function clearForeground({ avenue }: Roads, { cam, height }: Sight): void {
  for (const car of avenue) car.wait ||= cam.P([car.x, 0, car.z + getVehicleModel(car).halfLength])[1] > height;
}

/**
 * Moves the cars on the street behind the arch by `dt` seconds, and adds new ones. They are slow, because only a short
 * piece of the street is visible.
 */
export function stepStreet(roads: Roads, power: number, dt: number): void {
  const { random, street } = roads;
  roads.arrival -= dt;
  if (roads.arrival <= 0 && street.length < 2) {
    const hx = random() < 0.55 ? 1 : -1;
    const [x, z] = [-12 * hx, hx > 0 ? -20.3 : -24.2];
    if (!street.some((other) => other.z === z && Math.abs(other.x - x) < 9))
      street.push({ kind: pickRandom(random, CAR_PAINTS), x, z, hx, hz: 0, v: randomBetween(random, 3.6, 5.4) });
    roads.arrival = power >= 1.5 ? randomBetween(random, 3, 9) : randomBetween(random, 5, 16);
  }
  for (const car of street) car.x += car.hx * car.v * dt;
  roads.street = street.filter(({ x }) => Math.abs(x) < 13);
}
