/** What the shell was last drawn with, so that a change of the owner's conditions is seen as one. */
import { skin } from '../look/skins';
import { featureSignature } from './gates';

export const shownNow = {
  skin: null as string | null,
  features: null as string | null,
  noteSkin(): void {
    shownNow.skin = skin().id;
  },
  noteFeatures(): void {
    shownNow.features = featureSignature();
  },
};
