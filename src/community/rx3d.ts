/** The reactions as small drawings that look solid and move. */
import { QZ } from '../foundation/qz';
import { burst } from './reactions/burst';
import { KINDS, play, svg } from './reactions/drawing';

export const rx3d = { KINDS, svg, play, burst };

QZ.rx3d = rx3d;
