/** The colours, fonts and pictures of the trade card in each theme. */
import { getFontStack, SANS_FONT_STACK } from '../../foundation/text/fonts';
import { getActiveSkin, type SkinId } from '../../app/appearance/skins';

interface CardLook {
  /** The colour of the card's border and of the ring around the asset's logo. */
  metal: string;
  /** The scene's picture for a gain and for a loss. */
  pictures?: readonly [good: string, bad: string];
  /** The font of the asset's ticker, if it isn't the interface's. */
  display?: 'prata' | 'gazette';
}

/** The themes that have a trade card of their own. Spring and summer use the card of the standard theme. */
export type CardSkin = Exclude<SkinId, 'spring' | 'summer'>;

export const CARD_LOOKS: Readonly<Record<CardSkin, CardLook>> = {
  spb: { metal: '#E6C77E', display: 'prata', pictures: ['img/spb3d/neva-day.webp', 'img/spb3d/neva-day.webp'] },
  football: { metal: '#D9E3F2', pictures: ['img/fb3d/stadium-night.webp', 'img/fb3d/stadium-night.webp'] },
  autumn: { metal: '#F2A93B' },
  winter: { metal: '#A8D8FF', pictures: ['img/wn3d/card-night.webp', 'img/wn3d/card-storm.webp'] },
  standard: { metal: '#7FB0FF', pictures: ['img/bb3d/bull-up.webp', 'img/bb3d/bear-down.webp'] },
  wallst: { metal: '#8E6A1C', display: 'gazette', pictures: ['img/wallst/tower.webp', 'img/wallst/exch-crowd.webp'] },
};

export function getCardSkin(): CardSkin {
  const { id } = getActiveSkin();
  return Object.hasOwn(CARD_LOOKS, id) ? (id as CardSkin) : 'standard';
}

export function getScenePictureUrl(of: CardSkin, good: boolean): string | null {
  return CARD_LOOKS[of].pictures?.[good ? 0 : 1] ?? null;
}

export function getCssVariable(name: string, otherwise: string): string {
  return getComputedStyle(document.documentElement).getPropertyValue(name).trim() || otherwise;
}

export function readCardColors() {
  return {
    bg1: getCssVariable('--bg1', '#0B1430'),
    card: getCssVariable('--card-solid', '#121B33'),
    text: getCssVariable('--text', '#F3F6FC'),
    text2: getCssVariable('--text2', '#B4C0D7'),
    muted: getCssVariable('--muted', '#8796B4'),
    accent: getCssVariable('--accent', '#2F80FF'),
    pos: getCssVariable('--pos', '#22C97A'),
    neg: getCssVariable('--neg', '#FF4D5E'),
  };
}

export type CardColors = ReturnType<typeof readCardColors>;

export function getInterfaceFont(): string {
  return getComputedStyle(document.body).fontFamily || SANS_FONT_STACK;
}

/** The font of the asset's ticker. */
export function getTickerFont(): string {
  const { display } = CARD_LOOKS[getCardSkin()];
  return display ? getFontStack(display) : getInterfaceFont();
}
