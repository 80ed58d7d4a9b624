import { flat, group, marked, paired, puff, raised, wire, type Layer } from '../brush/enamel';
import { box } from '../brush/outlines';

/** The colours of the box and the ribbon; in the app the gift bursts into sparks of these colours. */
const WRAPPINGS = [
  ['#e8434f', '#f6c744'],
  ['#3fb27f', '#ffffff'],
  ['#4c8df6', '#f6c744'],
  ['#b36cf0', '#ffe28a'],
  ['#f6c744', '#e8434f'],
] as const;

/** In a box of 100 units. */
export function gift(kind: number): Layer {
  const [paper, ribbon] = WRAPPINGS[kind] ?? WRAPPINGS[0];
  const wrapped = (outline: string): Layer => raised(marked(outline, paper, flat(box(42, 0, 16, 100), ribbon)), 0.4);
  return group(
    wrapped(box(17, 42, 66, 49, 6)),
    paired(wire('M50 29C40 6 20 9 25 21 28 28 40 30 50 29', 8, ribbon)),
    wrapped(box(11, 31, 78, 19, 5)),
    puff(box(42, 22, 16, 13, 6), ribbon),
  );
}
