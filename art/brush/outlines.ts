// Outlines as SVG path text. All run clockwise, so several outlines joined to one text are filled without holes where
// they overlap.
import { repeat } from './chance';

export type Point = readonly [number, number];

export const radians = (degrees: number): number => (degrees * Math.PI) / 180;

/** The point at a distance and a direction from another: 0° is to the right, 90° down. */
export const toward = ([x, y]: Point, degrees: number, distance: number): Point => [
  x + Math.cos(radians(degrees)) * distance,
  y + Math.sin(radians(degrees)) * distance,
];

export function turnedAbout([x, y]: Point, [pivotX, pivotY]: Point, degrees: number): Point {
  const [cos, sin] = [Math.cos(radians(degrees)), Math.sin(radians(degrees))];
  return [pivotX + (x - pivotX) * cos - (y - pivotY) * sin, pivotY + (x - pivotX) * sin + (y - pivotY) * cos];
}

/** Reads points that are written "x,y x,y …". */
export const points = (text: string): Point[] =>
  [...text.matchAll(/(-?[\d.]+),(-?[\d.]+)/g)].map(([, x, y]) => [Number(x), Number(y)]);

export const polyline = (corners: readonly Point[]): string => `M${corners.join(' ')}`;
export const polygon = (corners: readonly Point[]): string => `${polyline(corners)}z`;

export const oval = (x: number, y: number, rx: number, ry: number): string =>
  `M${x - rx} ${y}a${rx} ${ry} 0 1 1 ${2 * rx} 0a${rx} ${ry} 0 1 1 ${-2 * rx} 0z`;

export const circle = (x: number, y: number, radius: number): string => oval(x, y, radius, radius);

export function box(x: number, y: number, width: number, height: number, round = 0): string {
  const corner = (dx: number, dy: number): string => (round ? `a${round} ${round} 0 0 1 ${dx} ${dy}` : '');
  const [across, down] = [width - 2 * round, height - 2 * round];
  return (
    `M${x + round} ${y}h${across}${corner(round, round)}v${down}${corner(-round, round)}` +
    `h${-across}${corner(-round, -round)}v${-down}${corner(round, -round)}z`
  );
}

export const star = (x: number, y: number, outer: number, inner: number, rays = 5): string =>
  polygon(repeat(2 * rays, (at) => toward([x, y], -90 + (180 * at) / rays, at % 2 ? inner : outer)));

/** A sparkle with four rays and concave sides. */
export const twinkle = (x: number, y: number, size: number): string =>
  `M${x} ${y - size}Q${x} ${y} ${x + size} ${y}Q${x} ${y} ${x} ${y + size}` +
  `Q${x} ${y} ${x - size} ${y}Q${x} ${y} ${x} ${y - size}z`;

/** A strip that narrows from one point to another, cut straight at both ends. */
export function sleeve(from: Point, fromRadius: number, to: Point, toRadius: number): string {
  const heading = (Math.atan2(to[1] - from[1], to[0] - from[0]) * 180) / Math.PI;
  const sides = [
    toward(from, heading - 90, fromRadius),
    toward(to, heading - 90, toRadius),
    toward(to, heading + 90, toRadius),
    toward(from, heading + 90, fromRadius),
  ];
  return polygon(sides);
}

/** A limb that tapers from one round joint to another. */
export const taper = (from: Point, fromRadius: number, to: Point, toRadius: number): string =>
  sleeve(from, fromRadius, to, toRadius) + circle(...from, fromRadius) + circle(...to, toRadius);
