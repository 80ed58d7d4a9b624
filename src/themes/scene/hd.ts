import { native } from '../../foundation/native';

const WIDE = 980;

/** The large copies of a scene's pictures are for wide windows, and never for a phone's memory. */
export const wantsHd = (): boolean => innerWidth >= WIDE && (!native.available || native.desktop);
