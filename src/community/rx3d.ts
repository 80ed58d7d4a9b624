/** Animated drawings of the reactions. */
import { QZ } from '../foundation/qz';
import { playReactionBurst } from './reactions/burst';
import { REACTION_KINDS, playReactionDrawing, renderReactionDrawing } from './reactions/reaction-drawing';

export const rx3d = {
  KINDS: REACTION_KINDS,
  svg: renderReactionDrawing,
  play: playReactionDrawing,
  burst: playReactionBurst,
};

QZ.rx3d = rx3d;
