/** What the shell was last drawn with, so that a change of the owner's conditions is seen as one. */
import { featureSignature } from './gates';
import { skin } from './skins';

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
