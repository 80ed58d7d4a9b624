/** Keeps the first figure in which the app and the truth differ. */

export interface Difference {
  day: string;
  figure: string;
  app: unknown;
  truth: unknown;
}

/** Two ways of adding up the same figures. */
export const EXACT = 1e-9;

/** Less of any money, or of a coin, is the rest of a sum. */
const NOTHING = 1e-8;

export class Findings {
  first: Difference | null = null;
  /** That the figures are about. */
  day = '';

  /** `same`: how far apart they may be, as a part of `scale`, which is more than a figure that may be near nothing itself. */
  figure(figure: string, app: number | null | undefined, truth: number, same = EXACT, scale = Math.abs(truth)): void {
    if (Math.abs((app ?? 0) - truth) > same * scale + NOTHING) this.add(figure, app, truth);
  }

  add(figure: string, app: unknown, truth: unknown): void {
    this.first ??= { day: this.day, figure, app, truth };
  }
}
