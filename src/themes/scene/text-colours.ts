/**
 * Chooses the colours of text that stands directly on the backdrop. They depend mainly on the sky behind the text: a
 * night sky needs light text even in light mode.
 */
import { mixColours, type Rgb } from './colours';

export type ColourMode = 'dark' | 'light';

/** The text colours of light or dark mode. `scrim` is the colour of the haze behind the text. */
export type TextColours = Readonly<Record<'text' | 'text2' | 'pos-text' | 'neg-text' | 'scrim', Rgb>>;

/**
 * A value for each of the two places where text stands directly on the backdrop: the page's header, and the portfolio's
 * total with the figures next to it.
 */
export interface HeaderAndTotal<Each> {
  head: Each;
  total: Each;
}

/**
 * The wanted contrast ratio between text and backdrop. It is a little above the required 4.5, because clouds move
 * between two measurements.
 */
const CONTRAST = 4.8;
const STEPS = 25;
/**
 * The text colours of the page's light or dark mode are kept unless the haze that they need is more visible than that
 * of the other mode by more than this, on a scale from 0 to 1.
 */
const KEEP_MODE_MARGIN = 0.05;
const DEEPER = 0.3;

const LINEAR = Float32Array.from({ length: 256 }, (_, value) =>
  value <= 10 ? value / 3294.6 : ((value / 255 + 0.055) / 1.055) ** 2.4,
);

const linear = (value: number): number => LINEAR[Math.round(value)] ?? 0;

export function getLuminance(red: number, green: number, blue: number): number {
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue);
}

/** Returns a colour's perceived lightness, from 0 to 1. */
const lightness = (colour: Rgb): number => Math.sqrt(getLuminance(...colour));

/**
 * Returns light mode's text colours with a darker green, red and grey. The original ones are made for white panes, and
 * would need much haze on a sky.
 */
export function darkenColouredText(inks: TextColours): TextColours {
  const deep = (name: keyof TextColours): Rgb => mixColours(inks[name], [0, 0, 0], DEEPER);
  return { ...inks, text2: deep('text2'), 'pos-text': deep('pos-text'), 'neg-text': deep('neg-text') };
}

function findWeakestHaze(look: ColourMode, scrim: Rgb, inks: readonly Rgb[], behind: readonly Rgb[]): number {
  const lights = inks.map((ink) => getLuminance(...ink) + 0.05);
  const holds = (ground: number): boolean =>
    lights.every((ink) => (look === 'dark' ? ink / ground : ground / ink) >= CONTRAST);
  let step = 0;
  for (const colour of behind)
    while (step < STEPS && !holds(getLuminance(...mixColours(colour, scrim, step / STEPS)) + 0.05)) step++;
  return step / STEPS;
}

/**
 * Returns whether the text gets the colours of light or dark mode, and the opacity of the haze behind it. `behind`
 * holds the lightest and darkest colours behind each text. The page's mode `own` is preferred, the more so the higher
 * `loyalty` is.
 */
export function chooseTextColours(
  looks: Readonly<Record<ColourMode, TextColours>>,
  behind: HeaderAndTotal<readonly Rgb[]>,
  own: ColourMode,
  loyalty = KEEP_MODE_MARGIN,
): { look: ColourMode; haze: number } {
  function inInksOf(look: ColourMode) {
    const { text, text2, scrim, 'pos-text': gain, 'neg-text': loss } = looks[look];
    const head = findWeakestHaze(look, scrim, [text, text2], behind.head);
    return { look, haze: Math.max(head, findWeakestHaze(look, scrim, [text, text2, gain, loss], behind.total)) };
  }
  // Light haze on a bright sky is hardly visible, while dark haze of the same opacity would look like a stain.
  function stain({ look, haze }: ReturnType<typeof inInksOf>): number {
    const ground = [...behind.head, ...behind.total].map(lightness);
    const mean = ground.reduce((sum, each) => sum + each, 0) / (ground.length || 1);
    return haze * Math.abs(mean - lightness(looks[look].scrim));
  }
  const [usual, other] = [inInksOf(own), inInksOf(own === 'dark' ? 'light' : 'dark')];
  return stain(other) + loyalty < stain(usual) ? other : usual;
}
