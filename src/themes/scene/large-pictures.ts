import { native } from '../../foundation/native';

const WIDE = 980;

/**
 * Whether to load the large copies of a scene's pictures: in wide windows, but never in the Android app, whose memory
 * is small.
 */
export const shouldUseLargePictures = (): boolean => innerWidth >= WIDE && (!native.available || native.desktop);
