/** How people are shown, and their pictures. */
import { QZ } from '../foundation/qz';
import { avatar, dropBrokenPhoto } from './people/avatar';
import { fitJpeg } from './people/jpeg';

export const profile = { avatar, fitJpeg };

QZ.profile = profile;
document.addEventListener('error', dropBrokenPhoto, true);
