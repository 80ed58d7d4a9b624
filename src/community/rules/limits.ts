/** Limits that apply in the app's forms and on the server. Lengths are in UTF-16 units, as in a text field. */

export const MAX_LENGTH = {
  title: 120,
  text: { news: 6000, community: 6000, ideas: 2000 },
  source: 600,
  sourceName: 60,
  reply: 1000,
  about: 300,
  appeal: 2000,
  articleTitle: 160,
  summary: 400,
  taskNote: 4000,
} as const;

export const MIN_LENGTH = { text: 2, appeal: 10 } as const;

export const MAX_POST_PICTURES = 4;
/** The greatest allowed width and height of an uploaded picture, in pixels. */
export const MAX_PICTURE_SIDE = 1600;
export const MAX_VIDEO_BYTES = 100 * 1024 * 1024;
