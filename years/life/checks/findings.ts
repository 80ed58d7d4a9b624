/** Compares figures and stores the first one that differs between the app and the reference. */

export interface Difference {
  day: string;
  figure: string;
  app: unknown;
  truth: unknown;
}

/**
 * The allowed relative difference between two sums of the same figures. Adding up figures in another order changes the
 * rounding.
 */
export const ROUNDING_TOLERANCE = 1e-9;

/** Differences up to this amount always count as rounding errors. */
const SMALLEST_AMOUNT = 1e-8;

export class Findings {
  first: Difference | null = null;
  /** The day of the figures that are being compared. */
  day = '';

  /**
   * Compares a figure of the app with the right one, `truth`. The allowed difference is `tolerance` times `scale`.
   * `scale` is larger than the figure where the figure itself may be near zero.
   */
  check(
    figure: string,
    app: number | null | undefined,
    truth: number,
    tolerance = ROUNDING_TOLERANCE,
    scale = Math.abs(truth),
  ): void {
    if (Math.abs((app ?? 0) - truth) > tolerance * scale + SMALLEST_AMOUNT) this.add(figure, app, truth);
  }

  add(figure: string, app: unknown, truth: unknown): void {
    this.first ??= { day: this.day, figure, app, truth };
  }
}
