import { native } from '../../foundation/native';

const WIDE = 980;

/**
 * Returns whether the large copies of a scene's pictures are loaded: in wide windows, but not in the Android app,
 * because phones have little memory.
 */
export const shouldUseLargePictures = (): boolean => innerWidth >= WIDE && (!native.available || native.desktop);
