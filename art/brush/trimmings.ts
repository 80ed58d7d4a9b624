// Small parts that many enamel figures share: a sparkle and an eye.
import { flat, group, type Layer } from './enamel';
import { INK } from './glazes';
import { circle, twinkle } from './outlines';

export const sparkle = (x: number, y: number, size: number, colour = '#ffffff'): Layer =>
  flat(twinkle(x, y, size), colour);

export const eye = (x: number, y: number, size: number): Layer =>
  group(flat(circle(x, y, size), INK), flat(circle(x - size * 0.3, y - size * 0.35, size * 0.36), '#ffffff'));
