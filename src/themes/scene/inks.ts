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
/** The look's own inks stay while their scrim shows so little more. */
const LOYALTY = 0.05;
const DEEPER = 0.3;

const LINEAR = Float32Array.from({ length: 256 }, (_, value) =>
  value <= 10 ? value / 3294.6 : ((value / 255 + 0.055) / 1.055) ** 2.4,
);

const linear = (value: number): number => LINEAR[Math.round(value)] ?? 0;

export function luminance(red: number, green: number, blue: number): number {
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue);
}

/** As the eye judges it, from 0 to 1. */
const lightness = (colour: Rgb): number => Math.sqrt(luminance(...colour));

/** The light look's coloured inks are made for paper. On a sky they would need a haze that leaves no blue in it. */
export function deepened(inks: Inks): Inks {
  const deep = (name: keyof Inks): Rgb => mix(inks[name], [0, 0, 0], DEEPER);
  return { ...inks, text2: deep('text2'), 'pos-text': deep('pos-text'), 'neg-text': deep('neg-text') };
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

/** `behind`: the lightest and darkest colours under each patch. Answers whose inks to take, and their scrim's opacity. */
export function chooseInks(
  looks: Readonly<Record<Look, Inks>>,
  behind: Patches<readonly Rgb[]>,
  own: Look,
  loyalty = LOYALTY,
): { look: Look; haze: number } {
  function inInksOf(look: Look) {
    const { text, text2, scrim, 'pos-text': gain, 'neg-text': loss } = looks[look];
    const head = weakestScrim(look, scrim, [text, text2], behind.head);
    return { look, haze: Math.max(head, weakestScrim(look, scrim, [text, text2, gain, loss], behind.total)) };
  }
  // A pale haze on a day sky is hardly seen, where a dark one of the same strength would be a stain.
  function stain({ look, haze }: ReturnType<typeof inInksOf>): number {
    const ground = [...behind.head, ...behind.total].map(lightness);
    const mean = ground.reduce((sum, each) => sum + each, 0) / (ground.length || 1);
    return haze * Math.abs(mean - lightness(looks[look].scrim));
  }
  const [usual, other] = [inInksOf(own), inInksOf(own === 'dark' ? 'light' : 'dark')];
  return stain(other) + loyalty < stain(usual) ? other : usual;
}
