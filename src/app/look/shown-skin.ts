import { skin } from './skins';

/**
 * The theme with which the app was last drawn, to detect when the server's owner makes another one available or
 * unavailable.
 */
export const shownSkin = {
  id: null as string | null,
  note(): void {
    shownSkin.id = skin().id;
  },
};
