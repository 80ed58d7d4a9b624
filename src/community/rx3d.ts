/** Animated drawings of the reactions. */
import { QZ } from '../foundation/qz';
import { burst } from './reactions/burst';
import { KINDS, play, svg } from './reactions/reaction-drawing';

export const rx3d = { KINDS, svg, play, burst };

QZ.rx3d = rx3d;
