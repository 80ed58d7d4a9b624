/** A row of icicles of different lengths, some with a drop at the tip. The style sheet makes them grow. */
import { round } from '../../../foundation/helpers';
import { html, type Markup } from '../../../foundation/text/markup';
import { randomBetween, type Random } from '../../stage/random';

function icicle(random: Random, x: number, width: number): Markup {
  const length = randomBetween(random, 9, 34) * (random() < 0.18 ? 1.5 : 1);
  const lean = randomBetween(random, -1.2, 1.2);
  /**
   * Returns a point of the icicle as SVG coordinates. `across` and `down` are shares of its width and length, and
   * `aside` moves the point sideways by pixels.
   */
  const at = (across: number, down: number, aside = 0): string =>
    `${round(x + across * width + aside, 1)} ${round(down * length, 1)}`;
  const body = `M${at(0, 0)}L${at(1, 0)}Q${at(0.8, 0.45)} ${at(0.5, 1, lean)}Q${at(0.2, 0.45)} ${at(0, 0)}z`;
  const edge = `M${at(0.3, 1 / length)}Q${at(0.35, 0.4)} ${at(0.5, 0.85, 0.8 * lean)}`;
  const [tipX, tipY] = [round(x + width / 2 + lean, 1), round(length + 1.5, 1)];
  const [wait, period] = [randomBetween(random, 0, 4).toFixed(2), randomBetween(random, 2.6, 4.4).toFixed(2)];
  const drip = html`<circle class="drip" cx="${tipX}" cy="${tipY}" r="1.6" style="--d:${wait}s;--t:${period}s"/>`;
  return html`<path class="icicle" d="${body}" fill="url(#wni)"/>
    <path d="${edge}" fill="none" stroke="#fff" stroke-opacity=".75" stroke-width=".8"/>${random() < 0.22 && drip}`;
}

export function renderIcicles(random: Random, width: number): Markup {
  const row: Markup[] = [];
  for (let x = 3; x < width - 3; x += randomBetween(random, 1, 16)) {
    const own = randomBetween(random, 5, 11);
    row.push(icicle(random, x, own));
    x += own;
  }
  return html`<svg width="${width}" height="60" viewBox="0 0 ${width} 60">
    <linearGradient id="wni" x2="0" y2="1">
      <stop stop-color="#F4FBFF" stop-opacity=".95"/><stop offset=".5" stop-color="#B8E0FF" stop-opacity=".75"/>
      <stop offset="1" stop-color="#8CC8FF" stop-opacity=".35"/>
    </linearGradient>
    <rect width="${width}" height="3" rx="1.5" fill="#EAF6FF" opacity=".85"/>
    ${row}
  </svg>`;
}
