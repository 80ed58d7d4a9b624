// A finished set of triangles, prepared for tracing rays.
import type { Surface } from './material';
import type { Site } from './site';
import { type BoxTree, NODE, buildBoxTree } from './tree';

/** Rays start this far above a surface, so that they don't hit the same surface again. */
const LIFT = 0.004;

export class Ray {
  x = 0.5;
  y = 0.5;
  z = 0.5;
  dx = 0.5;
  dy = 0.5;
  dz = 0.5;
  /** How far the ray may go; after a hit, the distance of the hit. */
  length = 0.5;
  triangle = 0;
  u = 0.5;
  v = 0.5;

  from(place: { x: number; y: number; z: number }): this {
    this.x = place.x;
    this.y = place.y;
    this.z = place.z;
    return this;
  }

  toward(dx: number, dy: number, dz: number, length = 1e5): this {
    const scale = 1 / Math.sqrt(dx * dx + dy * dy + dz * dz);
    this.dx = dx * scale;
    this.dy = dy * scale;
    this.dz = dz * scale;
    this.length = length;
    return this;
  }
}

export class World {
  private readonly tree: BoxTree;
  /** For each triangle a corner and the two edges from it, in the tree's order. */
  private readonly triangles: Float32Array;
  private readonly waiting = new Int32Array(128);
  private readonly waitingAt = new Float64Array(128);

  constructor(private readonly site: Site) {
    const { corners } = site;
    this.tree = buildBoxTree(corners);
    this.triangles = new Float32Array(corners.length);
    this.tree.order.forEach((source, i) => {
      for (let k = 0; k < 9; k++)
        this.triangles[i * 9 + k] = corners[source * 9 + k] - (k < 3 ? 0 : corners[source * 9 + (k % 3)]);
    });
  }

  /** Whether the ray hits anything. Finds the nearest hit or, with `any`, whichever is found first. */
  hits(ray: Ray, any = false): boolean {
    const { waiting, waitingAt } = this;
    const { boxes, links } = this.tree;
    const { x, y, z } = ray;
    const ix = 1 / ray.dx;
    const iy = 1 / ray.dy;
    const iz = 1 / ray.dz;
    // For each axis, this is the position in a node's numbers of the side of its box that the ray reaches first.
    const sx = ix < 0 ? 3 : 0;
    const sy = iy < 0 ? 4 : 1;
    const sz = iz < 0 ? 5 : 2;
    let found = false;
    let top = 1;
    waiting[0] = waitingAt[0] = 0;
    while (top > 0) {
      const node = waiting[--top];
      if (waitingAt[top] > ray.length) continue;
      const first = links[node + 6];
      const count = links[node + 7];
      if (count > 0) {
        for (let i = first; i < first + count; i++) if (this.crosses(ray, i)) found = true;
        if (found && any) return true;
        continue;
      }
      const base = top;
      for (let box = first; box <= first + NODE; box += NODE) {
        let enter = (boxes[box + sx] - x) * ix;
        let leave = (boxes[box + 3 - sx] - x) * ix;
        const enterY = (boxes[box + sy] - y) * iy;
        const leaveY = (boxes[box + 5 - sy] - y) * iy;
        const enterZ = (boxes[box + sz] - z) * iz;
        const leaveZ = (boxes[box + 7 - sz] - z) * iz;
        if (enterY > enter) enter = enterY;
        if (enterZ > enter) enter = enterZ;
        if (leaveY < leave) leave = leaveY;
        if (leaveZ < leave) leave = leaveZ;
        if (enter > leave || leave < 0 || enter > ray.length) continue;
        // The nearer child is tested first, so it goes on top of the stack.
        const slot = top > base && enter > waitingAt[base] ? base : top;
        waiting[top] = waiting[slot];
        waitingAt[top++] = waitingAt[slot];
        waiting[slot] = box;
        waitingAt[slot] = enter;
      }
    }
    return found;
  }

  /** Fills `surface` with the place that the ray has hit; the material's pattern isn't applied yet. */
  describe(ray: Ray, surface: Surface): void {
    const { triangles: t, site } = this;
    const at = ray.triangle * 9;
    const source = this.tree.order[ray.triangle];
    let nx = t[at + 4] * t[at + 8] - t[at + 5] * t[at + 7];
    let ny = t[at + 5] * t[at + 6] - t[at + 3] * t[at + 8];
    let nz = t[at + 3] * t[at + 7] - t[at + 4] * t[at + 6];
    let scale = (nx * ray.dx + ny * ray.dy + nz * ray.dz > 0 ? -1 : 1) / Math.sqrt(nx * nx + ny * ny + nz * nz);
    surface.x = ray.x + ray.dx * ray.length + nx * scale * LIFT;
    surface.y = ray.y + ray.dy * ray.length + ny * scale * LIFT;
    surface.z = ray.z + ray.dz * ray.length + nz * scale * LIFT;
    const n = site.normals;
    const k = source * 9;
    if (n[k] !== 0 || n[k + 1] !== 0 || n[k + 2] !== 0) {
      const w = 1 - ray.u - ray.v;
      nx = n[k] * w + n[k + 3] * ray.u + n[k + 6] * ray.v;
      ny = n[k + 1] * w + n[k + 4] * ray.u + n[k + 7] * ray.v;
      nz = n[k + 2] * w + n[k + 5] * ray.u + n[k + 8] * ray.v;
      scale = 1 / Math.sqrt(nx * nx + ny * ny + nz * nz);
    }
    surface.nx = nx * scale;
    surface.ny = ny * scale;
    surface.nz = nz * scale;
    surface.u = site.upperHalf[source] ? 1 - ray.u : ray.u;
    surface.v = site.upperHalf[source] ? 1 - ray.v : ray.v;
    const material = (surface.material = site.materials[source]);
    surface.r = material.colour[0];
    surface.g = material.colour[1];
    surface.b = material.colour[2];
    surface.shine = material.shine ?? 0;
    surface.wet = material.wet ?? 0;
    surface.glow = 1;
  }

  private crosses(ray: Ray, triangle: number): boolean {
    const t = this.triangles;
    const at = triangle * 9;
    const px = ray.dy * t[at + 8] - ray.dz * t[at + 7];
    const py = ray.dz * t[at + 6] - ray.dx * t[at + 8];
    const pz = ray.dx * t[at + 7] - ray.dy * t[at + 6];
    const scale = 1 / (t[at + 3] * px + t[at + 4] * py + t[at + 5] * pz);
    const x = ray.x - t[at];
    const y = ray.y - t[at + 1];
    const z = ray.z - t[at + 2];
    const u = (x * px + y * py + z * pz) * scale;
    if (!(u >= 0 && u <= 1)) return false;
    const qx = y * t[at + 5] - z * t[at + 4];
    const qy = z * t[at + 3] - x * t[at + 5];
    const qz = x * t[at + 4] - y * t[at + 3];
    const v = (ray.dx * qx + ray.dy * qy + ray.dz * qz) * scale;
    if (v < 0 || u + v > 1) return false;
    const length = (t[at + 6] * qx + t[at + 7] * qy + t[at + 8] * qz) * scale;
    if (length <= 0 || length >= ray.length) return false;
    ray.length = length;
    ray.triangle = triangle;
    ray.u = u;
    ray.v = v;
    return true;
  }
}
