/** Draws a car or a trolleybus in the perspective and the light of the wallpaper. */
import { lerp, mixColours, formatColour, type Rgb } from '../../scene/colours';
import type { Point3D } from '../../scene/projection';
import { type CanvasContext, rgba } from '../../stage/canvas';
import { FULL_TURN } from '../../stage/random';
import { fillPolygon, strokePolyline } from '../life/strokes';
import type { CityCamera } from '../pictured/fit';
import {
  createCrosswiseRectangle,
  type VehicleSide,
  toCityPoint,
  getVehicleModel,
  NEAR_PLANE,
  type Outline,
  projectOutline,
  PAINTS,
  TAXI_SIGN,
  toCityDirection,
  type Vehicle,
} from './models';
import { drawBusDetails, ROOF_EQUIPMENT, ROOF_EQUIPMENT_COLOUR, getBusPoles } from './trolleybus';

export interface VehicleLighting {
  mode: 'sun' | 'dull' | 'night';
  /** The direction toward the sun, with length 1. */
  sun: Point3D;
  wet: boolean;
  dark: number;
}

const CAR_GLASS: Rgb = [24, 30, 40];
const LAMP_COLOURS = { back: ['#8c1a16', '#ff4a32'], front: ['#d8d8d0', '#fff6dc'] } as const;

const dot = (a: Point3D, b: Point3D): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];

export const areLampsOn = ({ mode, wet }: VehicleLighting): boolean => mode === 'night' || wet;

/**
 * Returns how the colour `paint` looks in this light on a side that faces `normal`. Glass reflects the sky, most of all
 * when it faces upward.
 */
function shade(paint: Rgb, normal: Point3D, { mode, sun, dark }: VehicleLighting, glass = false): string {
  const up = Math.max(0, normal[1]);
  if (glass)
    return formatColour(
      mixColours(paint, mode === 'night' ? '#3a3630' : '#9db4cc', (0.1 + 0.35 * up) * (1 - 0.6 * dark)),
    );
  const direct = mode === 'sun' ? 0.5 * Math.max(0, dot(normal, sun)) : 0;
  const light = { sun: 0.55 + 0.2 * up, dull: 0.62 + 0.3 * up, night: 0.2 + 0.2 * up }[mode] + direct;
  const cast = mode === 'night' ? mixColours(paint, '#e0a860', 0.2) : paint;
  return formatColour(mixColours(mixColours([0, 0, 0], cast, light), '#121a28', 0.42 * dark));
}

/**
 * Returns the outline of the window in a side of the cabin. `across` is how far the window's corners are moved sideways
 * toward the middle of that side, from 0 to 1.
 */
function pane(outline: Outline, across: number): Outline {
  const mean = (axis: 0 | 1): number => outline.reduce((sum, point) => sum + point[axis], 0) / outline.length;
  const inward = (at: number): number => (outline.length === 4 ? (at < 2 ? 0.06 : 0.16) : 0.1);
  return outline.map(([x, y], at) => [lerp(x, mean(0), across), lerp(y, mean(1), inward(at))]);
}

export function drawVehicle(pen: CanvasContext, cam: CityCamera, vehicle: Vehicle, lighting: VehicleLighting): void {
  const { body, cabin, axles, wheel, halfTrack, halfLength, lamps } = getVehicleModel(vehicle);
  const [bus, night] = [vehicle.kind === 'bus', lighting.mode === 'night'];
  const world = (point: Point3D): Point3D => toCityPoint(vehicle, point);
  const origin = world([0, 0, 0]);
  const perMetre = cam.D(origin) < NEAR_PLANE ? 40 : cam.P(origin)[2];
  if (perMetre < 0.2) return;
  // At this distance wheels and lines are hardly visible, so they aren't drawn.
  const far = perMetre < 3;

  /** Fills a side and draws its edge in the same colour, so that no gap is visible between two sides. */
  function fill(colour: string, outline: Outline): void {
    if (outline.length < 3) return;
    fillPolygon(pen, colour, ...outline.flat());
    if (far) return;
    pen.strokeStyle = colour;
    pen.lineWidth = perMetre > 6 ? 0.6 : 0.35;
    pen.stroke();
  }
  const seen = (points: readonly Point3D[]): Outline => projectOutline(cam, points.map(world));
  const paint = (colour: string, points: readonly Point3D[]): void => fill(colour, seen(points));
  const lit = (colour: Rgb, normal: Point3D, glass = false): string =>
    shade(colour, toCityDirection(vehicle, normal), lighting, glass);
  function facesEye({ centre, normal }: Pick<VehicleSide, 'centre' | 'normal'>): boolean {
    const outward = toCityDirection(vehicle, normal);
    return dot(outward, cam.eye) > dot(outward, world(centre));
  }

  function drawShadow(): void {
    const { sun, mode } = lighting;
    const cast = 0.45 / Math.max(0.3, sun[1]);
    const [wide, long] = [halfTrack + 0.12, halfLength + 0.12];
    const footprint = createCrosswiseRectangle(0, -wide, wide, -long, long).map(([x, z]) => world([x, 0.01, z]));
    const outline = projectOutline(
      cam,
      footprint.map(([x, y, z]) => [x - cast * sun[0], y, z - cast * sun[2]]),
    );
    fillPolygon(pen, rgba('0, 0, 0', mode === 'sun' ? 0.32 : 0.2), ...outline.flat());
  }

  function drawWheel(side: number, z: number): void {
    if (far || !facesEye({ centre: [side * halfTrack, wheel, z], normal: [side, 0, 0] })) return;
    const octagon = (out: number, radius: number): Point3D[] =>
      Array.from({ length: 8 }, (_, n) => [
        side * (halfTrack + out),
        wheel + radius * Math.sin((n * FULL_TURN) / 8),
        z + radius * Math.cos((n * FULL_TURN) / 8),
      ]);
    paint('#111214', octagon(0.02, wheel));
    if (perMetre > 4) paint(night ? '#2a2b2e' : '#8a8d92', octagon(0.03, 0.45 * wheel));
  }

  function drawWheels(): void {
    for (const side of [-1, 1]) for (const z of axles) drawWheel(side, z);
  }

  function dressEnd(end: 'back' | 'front'): void {
    const z = (end === 'back' ? -1 : 1) * (halfLength + 0.02);
    if (!bus) {
      paint('#16171a', createCrosswiseRectangle(z, -0.86, 0.86, 0.28, 0.4));
      paint('#e8e8e0', createCrosswiseRectangle(z, -0.25, 0.25, 0.42, 0.53));
    }
    const [x, y] = lamps[end];
    const [wide, high] = lamps.size;
    const colour = LAMP_COLOURS[end][areLampsOn(lighting) ? 1 : 0];
    for (const at of [-x, x]) paint(colour, createCrosswiseRectangle(z, at - wide, at + wide, y - high, y + high));
  }

  function drawPole(pole: readonly Point3D[]): void {
    if (pole.some((end) => cam.D(end) < NEAR_PLANE)) return;
    const colour = night ? 'rgba(30, 30, 32, 0.9)' : 'rgba(40, 40, 44, 0.95)';
    strokePolyline(pen, colour, Math.max(0.6, 0.06 * perMetre), ...projectOutline(cam, pole).flat());
  }

  pen.lineJoin = 'round';
  if (!night) drawShadow();
  // A car's body covers the tops of its wheels, so the wheels are drawn first. Those of a trolleybus are drawn over its
  // body, which reaches lower.
  if (!bus) drawWheels();
  for (const face of body.filter(facesEye)) {
    paint(lit(PAINTS[vehicle.kind], face.normal), face.corners);
    if (bus) drawBusDetails({ night, paint, lit }, face);
    if (face.side === 'back' || face.side === 'front') dressEnd(face.side);
  }
  if (bus) drawWheels();
  for (const { side, corners, normal } of cabin.filter(facesEye)) {
    const outline = seen(corners);
    fill(lit(PAINTS[vehicle.kind], normal), outline);
    if (side !== 'top') fill(lit(CAR_GLASS, normal, true), pane(outline, normal[0] ? 0.13 : 0.1));
  }
  for (const { corners, normal } of vehicle.kind === 'taxi' ? TAXI_SIGN.filter(facesEye) : [])
    paint(night ? '#ffd860' : lit([240, 200, 60], normal), corners);
  if (!bus) return;
  for (const { corners, normal } of ROOF_EQUIPMENT.filter(facesEye)) paint(lit(ROOF_EQUIPMENT_COLOUR, normal), corners);
  for (const pole of getBusPoles(vehicle)) drawPole(pole);
}
