/**
 * The gradients that make the drawings of reactions look three-dimensional. They are added to the page once, and all
 * drawings refer to them.
 */
import { html, type Markup } from '../../foundation/text/markup';
import { createElementFromMarkup } from '../../foundation/ui/elements';

const GRADIENT_SHAPES = {
  /** The shape of a gradient that looks lit from the upper left. */
  lit: html`cx=".4" cy=".32" r=".72" fx=".36" fy=".26"`,
  centred: html`cx=".5" cy=".5" r=".5"`,
  down: html`x1="0" y1="0" x2="0" y2="1"`,
  up: html`x1="0" y1="1" x2="0" y2="0"`,
  across: html`x1="0" y1="0" x2="1" y2="0"`,
  slanted: html`x1="0" y1="0" x2="1" y2="1"`,
};

/** The shape and the colour stops of each gradient. A stop has a colour, an offset and optionally an opacity. */
const GRADIENTS = {
  face: ['lit', '#FFF7C2 0, #FFE45C .28, #FFC21F .62, #F59A0B .88, #DD7600 1'],
  rim: ['centred', '#7A2E00 0 0, #7A2E00 .72 0, #7A2E00 1 .32'],
  'rim-d': ['centred', '#1A0A00 0 0, #1A0A00 .7 0, #1A0A00 1 .38'],
  hl: ['centred', '#FFFFFF 0 .95, #FFFFFF .55 .35, #FFFFFF 1 0'],
  dark: ['down', '#6A3A16 0, #2A1204 1'],
  tear: ['down', '#D8F4FF 0, #62C6FF .45, #1C77D2 1'],
  red: ['lit', '#FFA5B1 0, #FF3B5C .35, #D5102F .75, #8A0A1E 1'],
  white: ['lit', '#FFFFFF 0, #F4F1F8 .55, #D9D2E4 .85, #B9AFCB 1'],
  brown: ['lit', '#DDA674 0, #AE7041 .45, #784524 .85, #5A3118 1'],
  muzzle: ['lit', '#FBE5C8 0, #E5B88A .6, #C58E5C 1'],
  ox: ['lit', '#C98A54 0, #9A5A2D .45, #64351A .85, #4A2511 1'],
  oxm: ['lit', '#F6D3AE 0, #DFA676 .6, #B47A4B 1'],
  horn: ['slanted', '#FFFBEF 0, #F1E0BC .5, #B99A6B 1'],
  poo: ['lit', '#D59A62 0, #A2643A .5, #6A3A1C .88, #4E2913 1'],
  fo: ['up', '#E2310B 0, #FF6A00 .42, #FFA41A .78, #FFD45E 1'],
  fi: ['up', '#FFB000 0, #FFE27A .6, #FFFBE0 1'],
  metal: ['across', '#8F98AC 0, #E9EDF4 .35, #FFFFFF .55, #A9B1C2 1'],
  glass: ['lit', '#E8F8FF 0, #73C9FF .38, #1A5FC4 1'],
  blue: ['down', '#8BD0FF 0, #2C66DD 1'],
  hair: ['lit', '#FFB199 0, #FF6A4D .45, #C2261A 1'],
  skin: ['slanted', '#FFE46A 0, #FFC425 .55, #EE9606 1'],
  gold: ['slanted', '#FFF0B3 0, #F2C14E .5, #B07A12 1'],
} as const;

/** The name of a gradient or a hex colour. */
export type ReactionPaint = keyof typeof GRADIENTS | `#${string}`;

export const getSvgPaint = (name: ReactionPaint): string => (name.startsWith('#') ? name : `url(#rx-${name})`);

function renderGradient([name, [shape, stops]]: [string, readonly [keyof typeof GRADIENT_SHAPES, string]]): Markup {
  const tag = shape === 'lit' || shape === 'centred' ? 'radialGradient' : 'linearGradient';
  const marks = stops.split(', ').map((stop) => {
    const [color, offset, opacity = 1] = stop.split(' ');
    return html`<stop offset="${offset}" stop-opacity="${opacity}" stop-color="${color}"/>`;
  });
  return html`<${tag} id="rx-${name}" ${GRADIENT_SHAPES[shape]}>${marks}</${tag}>`;
}

let areGradientsInserted = false;

export function insertReactionGradients(): void {
  if (areGradientsInserted || !globalThis.document?.body) return;
  areGradientsInserted = true;
  const defs = Object.entries(GRADIENTS).map(renderGradient);
  document.body.append(
    createElementFromMarkup(
      html`<div class="rx-light" aria-hidden="true"><svg width="0" height="0"><defs>${defs}</defs></svg></div>`,
    ),
  );
}
