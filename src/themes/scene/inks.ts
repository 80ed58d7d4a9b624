/** The open text takes its ink from the sky behind it, not from the look: a night in the light look needs pale letters. */
import { mix, type Rgb } from './colours';

export type Look = 'dark' | 'light';

/** A look's inks, and the colour of the scrim that it lays behind them. */
export type Inks = Readonly<Record<'text' | 'text2' | 'pos-text' | 'neg-text' | 'scrim', Rgb>>;

/** For the header and for the total with its line. */
export interface Patches<Each> {
  head: Each;
  total: Each;
}

/** A little over 4.5, for what drifts by between two readings. */
const CONTRAST = 4.8;
const STEPS = 25;
/** The look's own inks stay while they need so little more scrim. */
const LOYALTY = 0.1;

const LINEAR = Float32Array.from({ length: 256 }, (_, value) =>
  value <= 10 ? value / 3294.6 : ((value / 255 + 0.055) / 1.055) ** 2.4,
);

export function luminance(red: number, green: number, blue: number): number {
  const linear = (value: number): number => LINEAR[Math.round(value)] ?? 0;
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue);
}

function weakestScrim(look: Look, scrim: Rgb, inks: readonly Rgb[], behind: readonly Rgb[]): number {
  const lights = inks.map((ink) => luminance(...ink) + 0.05);
  const holds = (ground: number): boolean =>
    lights.every((ink) => (look === 'dark' ? ink / ground : ground / ink) >= CONTRAST);
  let step = 0;
  for (const colour of behind)
    while (step < STEPS && !holds(luminance(...mix(colour, scrim, step / STEPS)) + 0.05)) step++;
  return step / STEPS;
}

/** `behind`: the lightest and darkest colours under each patch. Answers whose inks to take, and each scrim's opacity. */
export function chooseInks(
  looks: Readonly<Record<Look, Inks>>,
  behind: Patches<readonly Rgb[]>,
  own: Look,
): Patches<number> & { look: Look } {
  function inInksOf(look: Look) {
    const { text, text2, scrim, 'pos-text': gain, 'neg-text': loss } = looks[look];
    const head = weakestScrim(look, scrim, [text, text2], behind.head);
    return { look, head, total: weakestScrim(look, scrim, [text, text2, gain, loss], behind.total) };
  }
  const [usual, other] = [inInksOf(own), inInksOf(own === 'dark' ? 'light' : 'dark')];
  return other.head + other.total + LOYALTY < usual.head + usual.total ? other : usual;
}
