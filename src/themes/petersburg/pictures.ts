// The cameras of the pictures in img/spb3d/. The scripts in art/ make the pictures from this table, so after a change
// they must be made again.
import { QZ } from '../../foundation/qz';
import { html } from '../../foundation/text/markup';
import type { PictureCamera } from '../scene/projection';

export type Wall = 'neva' | 'bridge' | 'palace' | 'spas' | 'nevsky' | 'yard';
export type PixelBox = readonly [x0: number, y0: number, x1: number, y1: number];

export interface WallCameras extends Record<Wall, PictureCamera> {
  /**
   * `ship` and `tram` are the areas of the river's picture that the separate pictures of the sailing ship and the
   * passenger boat show.
   */
  neva: PictureCamera & { ship: PixelBox; tram: PixelBox };
  /**
   * The two moving halves of the drawbridge have separate pictures. `leaves` holds their places in the bridge's
   * picture.
   */
  bridge: PictureCamera & { leaves: { leaf1: PixelBox; leaf2: PixelBox } };
}

export const PETERSBURG_PICTURES: WallCameras = {
  neva: {
    eye: [0, 6, 0],
    tgt: [0, 9, -300],
    view: [-1.3, -0.42, 1.3, 0.5],
    f: 800,
    w: 2080,
    h: 736,
    ship: [918, 196, 1198, 392],
    tram: [940, 338, 1140, 404],
  },
  bridge: {
    eye: [0, 16, 30],
    tgt: [0, 13, -300],
    view: [-1.3, -0.4, 1.3, 0.62],
    f: 800,
    w: 2080,
    h: 816,
    leaves: { leaf1: [827, 348, 1043, 400], leaf2: [1037, 348, 1253, 400] },
  },
  palace: { eye: [-5, 1.75, 10], tgt: [4, 17, -60], view: [-0.85, -0.72, 0.85, 2.1], f: 700, w: 1190, h: 1974 },
  spas: { eye: [2, 4.6, 45], tgt: [0, 22, -84], view: [-0.85, -0.62, 0.85, 1.6], f: 700, w: 1190, h: 1554 },
  nevsky: { eye: [1.2, 6.5, 44], tgt: [0, 5, -400], view: [-0.85, -0.6, 0.85, 1.3], f: 700, w: 1190, h: 1330 },
  yard: { eye: [0.5, 1.65, 7.6], tgt: [0, 10, -10], view: [-0.78, -1.05, 0.78, 0.95], f: 700, w: 1092, h: 1400 },
};

/** How many times wider and higher the pictures in img/spb3d/hd/ are than those in img/spb3d/. */
export const HD_PICTURE_SCALE = 2;

QZ.SPB3D = PETERSBURG_PICTURES;
QZ.SPB3D_HD = HD_PICTURE_SCALE;
QZ.spbThumb = () => html`<img src="img/spb3d/thumb.webp" alt="">`;
