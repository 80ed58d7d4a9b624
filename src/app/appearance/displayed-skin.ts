import { skin } from './skins';

/**
 * The theme with which the app was last drawn, to detect when the server's owner makes another one available or
 * unavailable.
 */
export const displayedSkin = {
  id: null as string | null,
  update(): void {
    displayedSkin.id = skin().id;
  },
};
