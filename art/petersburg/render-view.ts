// Renders a view once and makes its three pictures from that: by day, under clouds and at night.
import type { Pixels } from '../studio/set';
import type { PictureCamera } from '../../src/themes/scene/projection';
import { developFilm } from './tracer/develop';
import { exposeFilm, type Exposure } from './tracer/film';
import { Reflection } from './tracer/reflection';
import { Shading } from './tracer/shading';
import { Site } from './tracer/site';
import { smooth } from './tracer/smooth';
import type { Light } from './tracer/weather';
import type { View } from './views/view';

/** Reflections are rendered at this share of the picture's size, because ripples blur them anyway. */
const MIRROR_SCALE = 0.5;

export function renderView(view: View, camera: PictureCamera, { scale, rays }: Exposure): (light: Light) => Pixels {
  const site = new Site();
  view.build(site);
  const shading = new Shading(site, view.sun, view.bounces);
  const film = smooth(exposeFilm(shading, camera, { scale, rays }), view.smoothing);
  const { ripples, waterAlpha } = view;
  const mirror =
    ripples && smooth(exposeFilm(shading, camera, { scale: scale * MIRROR_SCALE, rays, mirror: true }), [1, 2]);
  return (light) => {
    const reflection = ripples && mirror && new Reflection(mirror, light, ripples);
    return developFilm(film, light, { reflection, waterAlpha, brightness: view.brightness?.[light] });
  };
}
