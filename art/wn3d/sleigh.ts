// Santa's sleigh with all its reindeer, in a box of 600 × 180 units, flying to the right.
import { flat, group, line, marked, placed, puff, raised, turned, wire, type Layer } from '../brush/enamel';
import { GOLD, GREEN, RED, WHITE } from '../brush/glazes';
import { circle, oval, star, taper } from '../brush/outlines';
import { eye } from '../brush/trimmings';
import { gift } from './gifts';
import { reindeer } from './reindeer';

const VELVET = ['#f5404a', '#c4142e'];
const fur = (outline: string): Layer => puff(outline, WHITE, 0.1);

/**
 * `sway` moves the tip of the hat and its bobble by the full amount, but the hand, the cuff and
 * the end of the sleeve by half. Parts that touch must keep the same share, or they come apart in
 * some frames.
 */
function santa(sway: number): Layer {
  return group(
    puff('M84 112C78 84 88 62 108 61 130 62 142 88 138 116z', VELVET, 0.3),
    line('M84 99Q110 106 138 98', 6, '#2a1c28'),
    line('M124 97h8v8h-8z', 2, '#ffd75e'),
    puff(circle(113, 48, 13.5), ['#ffdcbc', '#f7b48e'], 0.3),
    fur('M99 46Q104 46 106 52 116 56 127 52C136 62 134 78 124 88Q122 82 118 85C106 80 96 64 99 46z'),
    flat(circle(113, 51, 3.4), '#ff8a80', 0.6),
    fur('M124 52Q116 50 110 57 119 61 124 55 129 59 133 54 129 50 124 52z'),
    puff(circle(125, 49.5, 3.4), '#f79a86'),
    eye(118.5, 45.5, 1.8),
    puff(`M125 35C120 16 98 10 79 ${27 + sway}Q92 25 98 42z`, VELVET, 0.3),
    wire('M99 43Q110 35 126 36', 7.5, WHITE),
    fur(circle(77, 29 + sway, 6)),
    puff(taper([100, 76], 9, [116, 90], 7.5) + taper([116, 90], 7.5, [138, 82 + sway / 2], 6), VELVET, 0.3),
    puff(circle(146, 79 + sway / 2, 6), GREEN, 0.3),
    fur(oval(139, 81.5 + sway / 2, 3.8, 8)),
  );
}

/**
 * The gifts are drawn first, so that the sack covers their lower halves and they seem to stick out
 * of it.
 */
const sack = group(
  turned(-16, 44, 46, placed(26, 24, 0.36, gift(2))),
  turned(14, 64, 46, placed(49, 30, 0.32, gift(4))),
  puff('M34 56H74C92 70 94 96 88 116H28C14 96 18 70 34 56z', ['#3fae6a', '#167044'], 0.3),
  wire('M32 56Q54 63 77 57', 7, '#4cc07a'),
  flat(star(56, 80, 7, 3.2), '#ffe28a'),
);

/**
 * An open path that ends at 164 86. `HULL` and the golden edge both continue from that point, so a
 * change here moves both together; it has to stay at the start of their paths because it begins
 * with the `M` command.
 */
const RIM = 'M20 80C44 76 54 108 88 110H126C148 110 150 92 164 86';
const HULL = `${RIM}C178 82 186 96 178 112 170 130 156 141 134 141H58C30 141 30 106 20 80z`;

/**
 * The struts and runners come before the hull, which hides the upper ends of the struts.
 */
const sleigh = group(
  wire('M62 138 54 157M132 138 140 157', 4.5, '#d99a1c'),
  wire('M14 150Q18 158 32 158H160C186 158 200 142 194 130 190 122 180 126 183 133', 5.5, GOLD),
  raised(
    marked(
      HULL,
      [...RED, '#a30f2a'],
      line(
        'M42 108C48 128 62 130 76 129H126C144 129 156 120 164 106M96 129c-10-14-22-6-15-2M106 129c10-14 22-6 15-2',
        1.8,
        '#ffd75e',
      ),
    ),
    0.6,
  ),
  wire(`${RIM}C176 80 184 92 176 97 171 99 168 94 171 92M20 80C8 82 10 96 19 93`, 5, GOLD),
);

/**
 * The origins of the three reindeer, from the one next to the sleigh to the leader; y falls by 7
 * each time, so the team climbs.
 */
const TEAM = [
  [272, 108],
  [400, 101],
  [526, 94],
] as const;

/**
 * Bobbing, swaying and the gallop all repeat after four frames, so frame 4 would look like frame 0
 * and the animation can loop without a jump.
 */
export function team(frame: number): Layer {
  // The result is subtracted from y, so a positive value lifts. In frame 0 the three animals get
  // 3, 0 and -3, which makes a wave run through the team.
  const bob = (at: number): number => 3 * Math.cos(((frame + at) * Math.PI) / 2);
  // Uses the same `bob` as the animals, so the trace stays on their necks. In frame 0 the first
  // point is 280 99.
  const collars = TEAM.map(([x, y], at) => `${x + 8} ${y - 6 - bob(at)}`);
  // Gives 0, 2.5, 0 and -2.5 over the four frames. The rein below starts at a height with `sway /
  // 2`, as the hand does, so that both move together.
  const sway = 2.5 * Math.sin((frame * Math.PI) / 2);
  return group(
    line(`M178 112Q220 122 ${collars[0]}Q340 112 ${collars[1]}Q468 104 ${collars[2]}`, 2, '#e8b23a'),
    ...TEAM.map(([x, y], at) => placed(x, y - bob(at), 1.06, reindeer(frame + at))),
    line(`M148 ${79 + sway / 2}Q220 ${102 + sway} ${TEAM[0][0] + 23} ${TEAM[0][1] - 21 - bob(0)}`, 1.4, '#e8b23a'),
    turned(-3, 100, 120, sack, santa(sway), sleigh),
  );
}
