import { getActiveSkin } from './skins';

/**
 * The theme with which the app was last drawn. If the active theme differs from it, the server has since changed the
 * season or the themes that are available to this account.
 */
export const displayedSkin = {
  id: null as string | null,
  update(): void {
    displayedSkin.id = getActiveSkin().id;
  },
};
