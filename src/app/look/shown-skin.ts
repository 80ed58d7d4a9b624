import { skin } from './skins';

/** The skin that the shell was last drawn in, so that a change of the owner's conditions is seen as one. */
export const shownSkin = {
  id: null as string | null,
  note(): void {
    shownSkin.id = skin().id;
  },
};
