import { skin } from './skins';

/**
 * The theme with which the app was last drawn. If the active theme differs from it, the server's owner has made a theme
 * available or unavailable since.
 */
export const displayedSkin = {
  id: null as string | null,
  update(): void {
    displayedSkin.id = skin().id;
  },
};
