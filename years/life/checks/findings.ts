/** Compares figures and stores the first one that differs between the app and the reference. */

export interface Difference {
  day: string;
  figure: string;
  app: unknown;
  truth: unknown;
}

/** The relative difference that comes from adding up the same figures in another order. */
export const ROUNDING_TOLERANCE = 1e-9;

/** Smaller amounts are rounding errors. */
const SMALLEST_AMOUNT = 1e-8;

export class Findings {
  first: Difference | null = null;
  /** The day of the figures that are being compared. */
  day = '';

  /**
   * Compares one figure. `tolerance` is the allowed difference as a share of `scale`. `scale` is larger than the figure
   * where the figure itself may be near zero.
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
