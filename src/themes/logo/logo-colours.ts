/** The colours of the app's and the community's logo in each theme. */
import type { SkinId } from '../../app/appearance/skins';

export interface LogoColours {
  /** The colours of the square behind the logo, at its top and its bottom. */
  bg: readonly [string, string];
  /** The colour of the border around the square behind the logo. */
  edge: string;
  /**
   * The colours of the letter «D» in the app's logo, which changes from the light colour `d2` to the main colour `d`.
   */
  d: string;
  d2: string;
  /** A third colour, at the end of the «D», for a theme that shows gains and losses in two colours. */
  dd?: string;
  /** The colour of the vertical margin line. The app's logo shows a page of a diary. */
  inner: string;
  /** The colour of the horizontal lines on the diary's page. */
  grid: string;
  /** The colour of the price line. If `dn` is set, the falling parts of the line have that colour instead. */
  line: string;
  dn?: string;
  /**
   * The colour of the dot at the highest point of the price line. A theme with one of the fields below has a sign there
   * instead, such as a leaf.
   */
  dot: string;
  leaf?: true;
  flake?: true;
  blossom?: true;
  sun?: true;
  spire?: true;
  ball?: true;
}

const STANDARD: LogoColours = {
  bg: ['#152A57', '#081331'],
  edge: '#2E4F8E',
  d: '#3D8BFF',
  d2: '#8CC0FF',
  dd: '#FF4D5E',
  inner: '#3D5C99',
  grid: '#24407A',
  line: '#EAF1FF',
  dn: '#FF6B78',
  dot: '#5AA2FF',
};

export const LOGO_THEMES: Readonly<Record<string, LogoColours>> = Object.assign(Object.create(null), {
  standard: STANDARD,
  autumn: {
    bg: ['#2B1C14', '#170F0B'],
    edge: '#5A3A22',
    d: '#E9772E',
    d2: '#F6C744',
    inner: '#8A5A33',
    grid: '#43332A',
    line: '#F4E9DA',
    dot: '#F6C744',
    leaf: true,
  },
  winter: {
    bg: ['#16294A', '#0A1428'],
    edge: '#3E5A82',
    d: '#8CCBFF',
    d2: '#EAF6FF',
    inner: '#4C6A92',
    grid: '#22385A',
    line: '#F2F8FF',
    dot: '#BFE3FF',
    flake: true,
  },
  spring: {
    bg: ['#3A2034', '#1A1020'],
    edge: '#7A3E62',
    d: '#FF8FB8',
    d2: '#FFE0EC',
    inner: '#9A5C7E',
    grid: '#4A2A40',
    line: '#FFF4F8',
    dot: '#FFB8D0',
    blossom: true,
  },
  summer: {
    bg: ['#0E3A52', '#07202F'],
    edge: '#2E6E8A',
    d: '#FFC23C',
    d2: '#FFF2B8',
    inner: '#5A8FA0',
    grid: '#1C4A60',
    line: '#F2FCFF',
    dot: '#FFC93C',
    sun: true,
  },
  spb: {
    bg: ['#14264A', '#0A1530'],
    edge: '#3D4C6E',
    d: '#D9B46A',
    d2: '#F1D79A',
    inner: '#7F7351',
    grid: '#2B3A5C',
    line: '#EEF3FF',
    dot: '#D9B46A',
    spire: true,
  },
  football: {
    bg: ['#123A24', '#0A2216'],
    edge: '#2E5A3E',
    d: '#F2F5EF',
    d2: '#FFFFFF',
    inner: '#7FA58A',
    grid: '#24543A',
    line: '#C6F432',
    dot: '#FFFFFF',
    ball: true,
  },
  wallst: {
    bg: ['#F6EFDD', '#E6D9BC'],
    edge: '#1E1812',
    d: '#8E6A1C',
    d2: '#C9A13B',
    inner: '#8E6A1C',
    grid: '#CDBB93',
    line: '#1E1812',
    dot: '#C9A13B',
  },
} satisfies Record<SkinId, LogoColours>);

export function getLogoColours(skin: string): LogoColours {
  return LOGO_THEMES[skin] ?? STANDARD;
}
