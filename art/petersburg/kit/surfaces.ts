// The city's materials: plaster, granite, tin, gold.
import { type Material, rgb, type Surface } from '../tracer/material';
import { clouds, fraction, hash, noise, ease } from '../tracer/noise';

/**
 * Holds the colours and materials that the builders share, and the functions that make them. A
 * material is a colour with optional shine, glow and a pattern, a function that changes the
 * surface it is handed. Patterns are put together from block joints and weathering, and some run
 * the pattern of another material first. The constants lower down call the factories while the
 * module loads, so the arrow functions and any material whose colour is read must stay above them.
 */
export const PASTELS = {
  yellow: '#e2b670',
  ochre: '#d6a05a',
  cream: '#e8d6b0',
  rose: '#dfa08e',
  terracotta: '#c07558',
  mint: '#9cc3ab',
  azure: '#8fb8cc',
  grey: '#bdb7ae',
  peach: '#eab88c',
};

export const createLampLight = (times: number) => rgb('#ffca8a', times);

export const createPlainMaterial = (hex: string): Material => ({ colour: rgb(hex) });

function weather(surface: Surface, amount: number): void {
  const blotches = clouds(surface.along * 0.35, surface.y * 0.3, 2);
  // The noise is sampled about twelve times as densely along the wall as up it, which stretches it
  // into vertical streaks.
  const runs = noise(surface.along * 2.6, surface.y * 0.22);
  surface.shade(1 + amount * (blotches + 0.4 * runs));
}

/** Divides a surface into blocks of slightly different brightness with dark joints between them. */
export function drawBlocks(surface: Surface, across: number, up: number, joint: number, variety: number): void {
  const row = Math.floor(up);
  // Odd rows move by half a block so that upright joints do not line up. The bit test also works
  // for rows below zero, where a remainder would be negative.
  const shifted = across + (row & 1) * 0.5;
  // `joint` is a share of the block and not a length. Upright joints get a smaller share because
  // blocks are usually wider than tall.
  const inJoint = fraction(up) < joint || fraction(shifted) < joint * 0.45;
  // The hash takes whole block numbers, so one block has one brightness throughout.
  surface.shade(inJoint ? 0.55 : 1 + variety * (hash(Math.floor(shifted), row) - 0.5));
}

export function createPlaster(hex: string): Material {
  return { colour: rgb(hex), pattern: (surface) => weather(surface, 0.15) };
}

/** Plaster with grooves that imitate blocks of stone, as on ground floors. */
export function createGroovedPlaster(wall: Material): Material {
  return {
    colour: wall.colour,
    pattern(surface) {
      // The wall's own pattern runs first, and it may be absent. The grooves then repeat every
      // 0.55 units of height and are about 0.07 tall.
      wall.pattern?.(surface);
      surface.shade(fraction(surface.y / 0.55) < 0.13 ? 0.5 : 0.9);
    },
  };
}

export function createMasonry(hex: string, width: number, height: number): Material {
  return {
    colour: rgb(hex),
    pattern(surface) {
      // On a nearly horizontal face the height hardly changes, so blocks laid out by height would
      // merge into one row. Such faces use z and x instead.
      const level = Math.abs(surface.ny) > 0.8;
      drawBlocks(
        surface,
        (level ? surface.z : surface.along) / width,
        (level ? surface.x : surface.y) / height,
        0.05,
        0.3,
      );
      weather(surface, 0.16);
    },
  };
}

/** Metal sheets with raised seams. */
export function createTin(hex: string): Material {
  return {
    colour: rgb(hex),
    shine: 0.06,
    pattern(surface) {
      const sheet = surface.along / 0.8;
      // The sheets are 0.8 wide with a seam of about 0.1. Their brightness changes at whole units
      // of height, which breaks them into plates.
      surface.shade(fraction(sheet) < 0.12 ? 0.7 : 0.88 + 0.24 * hash(Math.floor(sheet), Math.floor(surface.y)));
    },
  };
}

const SLIME = rgb('#2c3226');
const ASHLAR = createMasonry('#9a8d86', 2.1, 0.65);

/** The granite of the embankments, dark near the water. */
export const QUAY: Material = {
  colour: ASHLAR.colour,
  pattern(surface) {
    ASHLAR.pattern?.(surface);
    // The limits run from high to low, so the tint grows as the height falls from 0.85 to 0.15.
    // The noise makes the edge waver along the wall.
    surface.tint(SLIME, 0.6 * ease(0.85, 0.15, surface.y + 0.2 * noise(surface.along * 1.5, 0)));
  },
};

export const WHITE = createPlaster('#f0ebdf');
export const GRANITE = createMasonry('#968c87', 1.8, 0.8);
export const RED_GRANITE: Material = {
  colour: rgb('#7c5851'),
  shine: 0.05,
  pattern: (surface) => surface.shade(1 + 0.3 * clouds((surface.x + surface.z) * 2.2, surface.y * 1.6, 4)),
};
export const GOLD: Material = { colour: rgb('#f0ae48'), shine: 0.85, glow: rgb('#ffa838', 0.16) };
export const BRONZE: Material = { colour: rgb('#47615a'), shine: 0.08 };
export const IRON: Material = { colour: rgb('#272b2c'), shine: 0.03 };
/**
 * `map` also passes an index, which createTin ignores; a second parameter there would receive it.
 */
export const ROOFS = ['#7d8689', '#5f7f72', '#84594a', '#6b7076', '#8f9698'].map(createTin);
/**
 * These names are tied to the first two positions of the list, so reordering the list changes
 * them.
 */
export const [GREY_ROOF, GREEN_ROOF] = ROOFS;
export const LANTERN: Material = { colour: rgb('#e9e6da'), shine: 0.15, glow: rgb('#ffd090', 7) };
export const RIVER: Material = { colour: rgb('#465a6c'), water: true };
export const EARTH = createPlainMaterial('#7b776f');
