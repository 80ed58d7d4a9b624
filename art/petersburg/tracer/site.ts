// Collects the solid things of a view as triangles. Things are built at the origin; `at`, `around` and `mirrored` move
// what is built inside them.
import { Matrix3, Matrix4, ShapeUtils, Vector2, Vector3 } from 'three';
import type { Point3D } from '../../../src/themes/scene/projection';
import type { Lamp } from './lamps';
import type { Material, Rgb } from './material';
import { Dice } from './noise';

export type Pair = readonly [number, number];
/** Points, also as a text: "0,0 2,0 1,3". */
export type Outline = string | readonly Pair[];

/** Where a thing is built, relative to the current origin. */
export interface Place {
  x?: number;
  y?: number;
  z?: number;
  /** Degrees about the vertical axis; at 90 the front (+z) faces +x. */
  turn?: number;
  /** Degrees about the x axis; at 90 the top points forward. */
  tip?: number;
  scale?: number | Point3D;
}

/** Options for a body that is made by turning a profile about the vertical axis. */
export interface Turning {
  /** The number of sides. */
  sides?: number;
  /** Whether the profile is rounded, too; otherwise its corners stay sharp. */
  smooth?: boolean;
  /** A factor for the radius at a position around the axis and along the profile, for ribs and studs. */
  relief?: (around: number, up: number) => number;
  paint?: (around: number, up: number) => Material;
}

/** With at most this many sides, a turned body is a prism whose first side faces forward. */
const FACETED = 8;
const DEGREE = Math.PI / 180;

function pointsIn<P extends readonly number[]>(text: string): P[] {
  return text.split(' ').map((point) => point.split(',').map(Number) as readonly number[] as P);
}

export function pairsOf(outline: Outline): readonly Pair[] {
  return typeof outline === 'string' ? pointsIn<Pair>(outline) : outline;
}

export class Site {
  /** Nine numbers for each triangle. `normals` has the same form, with zeros for a flat triangle. */
  readonly corners: number[] = [];
  readonly normals: number[] = [];
  readonly materials: Material[] = [];
  /** Whether a triangle is the second half of a rectangle. */
  readonly upperHalf: boolean[] = [];
  readonly lamps: Lamp[] = [];
  readonly dice = new Dice(1703);
  private frame = new Matrix4();
  private normalFrame = new Matrix3();
  private readonly scratch = new Vector3();

  /** Runs `build` with the origin moved, turned or scaled. */
  at({ x = 0, y = 0, z = 0, turn = 0, tip = 0, scale = 1 }: Place, build: () => void): void {
    const stretch: Point3D = typeof scale === 'number' ? [scale, scale, scale] : scale;
    const move = new Matrix4().makeRotationY(turn * DEGREE).multiply(new Matrix4().makeRotationX(tip * DEGREE));
    this.within(move.scale(new Vector3(...stretch)).setPosition(x, y, z), build);
  }

  /** Builds the same thing several times around the vertical axis. */
  around(count: number, build: (index: number) => void, first = 0): void {
    for (let i = 0; i < count; i++) this.at({ turn: first + (360 * i) / count }, () => build(i));
  }

  /** Builds a thing and its mirror image, left and right. */
  mirrored(build: () => void): void {
    build();
    this.at({ scale: [-1, 1, 1] }, build);
  }

  triangle(material: Material, corners: readonly Point3D[], normals?: readonly Point3D[], upperHalf = false): void {
    const v = this.scratch;
    for (let i = 0; i < 3; i++) {
      v.fromArray(corners[i]).applyMatrix4(this.frame);
      this.corners.push(v.x, v.y, v.z);
      if (normals) v.fromArray(normals[i]).applyNormalMatrix(this.normalFrame);
      else v.set(0, 0, 0);
      this.normals.push(v.x, v.y, v.z);
    }
    this.materials.push(material);
    this.upperHalf.push(upperHalf);
  }

  /** A rectangle; the corners run counter-clockwise from the lower left. */
  pane(material: Material, [a, b, c, d]: readonly Point3D[], normals?: readonly Point3D[]): void {
    this.triangle(material, [a, b, d], normals && [normals[0], normals[1], normals[3]]);
    this.triangle(material, [c, d, b], normals && [normals[2], normals[3], normals[1]], true);
  }

  /** A vertical rectangle that faces forward. */
  sheet(material: Material, [x0, x1]: Pair, [y0, y1]: Pair, z: number): void {
    const corner = (i: number): Point3D => [i === 1 || i === 2 ? x1 : x0, i < 2 ? y0 : y1, z];
    this.pane(material, [0, 1, 2, 3].map(corner));
  }

  /** A horizontal rectangle. */
  floor(material: Material, xs: Pair, y: number, zs: Pair): void {
    this.at({ y, tip: 90 }, () => this.sheet(material, xs, zs, 0));
  }

  box(material: Material, [x0, x1]: Pair, [y0, y1]: Pair, [z0, z1]: Pair): void {
    const corner = (bits: number): Point3D => [bits & 1 ? x1 : x0, bits & 2 ? y1 : y0, bits & 4 ? z1 : z0];
    for (const face of ['4576', '0132', '0462', '1573', '2376', '0154'])
      this.pane(material, [...face].map(Number).map(corner));
  }

  /** A box centred on the vertical axis. */
  block(material: Material, width: number, heights: Pair, depth = width): void {
    this.box(material, [-width / 2, width / 2], heights, [-depth / 2, depth / 2]);
  }

  /** A plate with the given outline in x and y, and a thickness along z. */
  slab(material: Material, outline: Outline, [z0, z1]: Pair): void {
    const points = pairsOf(outline);
    const faces = ShapeUtils.triangulateShape(
      points.map((point) => new Vector2(...point)),
      [],
    );
    const on =
      (z: number) =>
      (index: number): Point3D => [...points[index % points.length], z];
    for (const face of faces) for (const z of [z0, z1]) this.triangle(material, face.map(on(z)));
    points.forEach((_, i) => this.pane(material, [on(z0)(i), on(z0)(i + 1), on(z1)(i + 1), on(z1)(i)]));
  }

  /** Turns a profile of radii and heights about the vertical axis. */
  turned(material: Material, profile: Outline, { sides = 12, smooth = false, relief, paint }: Turning = {}): void {
    const rings = pairsOf(profile);
    const last = rings.length - 1;
    const faceted = sides <= FACETED;
    const toCorner = faceted ? 1 / Math.cos(Math.PI / sides) : 1;
    const angle = (side: number) => (2 * Math.PI * (side + 0.5)) / sides;
    const corner = ([side, ring]: Pair): Point3D => {
      const radius = rings[ring][0] * toCorner * (relief?.(side / sides, ring / last) ?? 1);
      return [radius * Math.sin(angle(side)), rings[ring][1], radius * Math.cos(angle(side))];
    };
    for (let band = 0; band < last; band++) {
      const normal = ([side, ring]: Pair): Point3D => {
        const below = rings[smooth ? Math.max(0, ring - 1) : band];
        const above = rings[smooth ? Math.min(last, ring + 1) : band + 1];
        const outward = above[1] - below[1];
        return [outward * Math.sin(angle(side)), below[0] - above[0], outward * Math.cos(angle(side))];
      };
      for (let side = 0; side < sides; side++) {
        const cell = [0, 1, 2, 3].map((i): Pair => [side + (i === 1 || i === 2 ? 1 : 0), band + (i < 2 ? 0 : 1)]);
        const coat = paint?.((side + 0.5) / sides, (band + 0.5) / last) ?? material;
        this.pane(coat, cell.map(corner), faceted || relief ? undefined : cell.map(normal));
      }
    }
  }

  ball(material: Material, [x, y, z]: Point3D, scale: number | Point3D): void {
    const profile = '0,-1 0.5,-0.87 0.87,-0.5 1,0 0.87,0.5 0.5,0.87 0,1';
    this.at({ x, y, z, scale }, () => this.turned(material, profile, { sides: 10, smooth: true }));
  }

  /** A round bar through the points, which may also be a text; it becomes thinner towards `endRadius`. */
  rod(material: Material, through: string | readonly Point3D[], radius: number, endRadius = radius): void {
    const path = typeof through === 'string' ? pointsIn<Point3D>(through) : through;
    const radiusAt = (i: number) => radius + ((endRadius - radius) * i) / (path.length - 1);
    for (let i = 1; i < path.length; i++) {
      const from = new Vector3(...path[i - 1]);
      const run = new Vector3(...path[i]).sub(from);
      const up = run.clone().normalize();
      const across = new Vector3(0.13, 0.21, 0.97).cross(up).normalize();
      const move = new Matrix4().makeBasis(across, up, across.clone().cross(up)).setPosition(from);
      const profile = `0,0 ${radiusAt(i - 1)},0 ${radiusAt(i)},${run.length()} 0,${run.length()}`;
      this.within(move, () => this.turned(material, profile, { sides: radius < 0.05 ? 4 : 9 }));
    }
  }

  /**
   * A light that is on at night. At the distance of half its `size`, a surface that faces it gets the full `colour`.
   */
  lamp(place: Point3D, colour: Rgb, size: number): void {
    const { x, y, z } = this.scratch.fromArray(place).applyMatrix4(this.frame);
    this.lamps.push({ x, y, z, colour, size: size * this.frame.getMaxScaleOnAxis() });
  }

  private within(move: Matrix4, build: () => void): void {
    const { frame, normalFrame } = this;
    this.frame = frame.clone().multiply(move);
    this.normalFrame = new Matrix3().getNormalMatrix(this.frame);
    build();
    this.frame = frame;
    this.normalFrame = normalFrame;
  }
}
