/** The pictures of the cards stay decoded while the app runs, so every card but the first is whole at once. */
import { skin } from '../../app/look/skins';
import { engine } from '../../diary/engine';
import { logos } from '../../foundation/logos';
import { decodeImageOffThread, type DrawableImage } from '../../foundation/pictures/decode-image';
import { QZ } from '../../foundation/qz';
import type { TradeCardData } from './data';
import { remoteData, toSvgDataUrl } from './remote-data';

export interface CardPictures {
  /** The app's logo in the colours of the skin. */
  logo?: DrawableImage | null;
  scene?: DrawableImage | null;
  /** The asset's own logo. */
  coin?: DrawableImage | null;
}

const picCache = new Map<string, { load: Promise<DrawableImage | null>; picture: DrawableImage | null }>();

export function loadImg(source: string, image = new Image()): Promise<HTMLImageElement | null> {
  image.src = source;
  return image.decode().then(
    () => image,
    () => null,
  );
}

/** A scene is large: decoded in the drawing, it would hold up the sheet that is just opening. */
async function loadScene(source: string): Promise<DrawableImage | null> {
  const image = await loadImg(source);
  return image && ((await decodeImageOffThread(image)) ?? image);
}

/** A failure isn't kept: the next card tries again. */
function cachedPic(key: string, loader: () => Promise<DrawableImage | null>): Promise<DrawableImage | null> {
  const known = picCache.get(key);
  if (known) return known.load;
  const load: Promise<DrawableImage | null> = loader().then((picture) => {
    if (picture) picCache.set(key, { load, picture });
    else picCache.delete(key);
    return picture;
  });
  picCache.set(key, { load, picture: null });
  return load;
}

function logoKey(): string {
  return `logo:${skin().id}`;
}

function logoSrc(): string {
  const { id } = skin();
  if (id === 'wallst') return 'img/wallst/crest-mark.svg';
  return toSvgDataUrl(String(QZ.jvLogo?.(id, { id: 'card' }) ?? ''));
}

function sceneSrc(data: TradeCardData): string | null {
  return QZ.card?.sceneSrc(QZ.card.skin(), QZ.card.mood(data).good) ?? null;
}

function coinUrls({ op }: TradeCardData): string[] {
  return logos.urls(engine.asset(op.asset));
}

const sceneKey = (source: string | null): string => `scene:${source}`;
const coinKey = (urls: readonly string[]): string => `coin:${urls.join('|')}`;

/** What is decoded already. */
export function tradeCardCached(data: TradeCardData): Required<CardPictures> & { needScene: boolean } {
  const source = sceneSrc(data);
  const [logo = null, scene = null, coin = null] = [logoKey(), sceneKey(source), coinKey(coinUrls(data))].map(
    (key) => picCache.get(key)?.picture,
  );
  return { logo, scene, coin, needScene: source !== null };
}

/** The app's own pictures, with the fonts beside them: a surface doesn't wait for a font. Never fails. */
export async function tradeCardLocal(data: TradeCardData): Promise<CardPictures> {
  try {
    const source = sceneSrc(data);
    const [logo, scene] = await Promise.all([
      cachedPic(logoKey(), () => loadImg(logoSrc())),
      source === null ? null : cachedPic(sceneKey(source), () => loadScene(source)),
      QZ.card?.loadFonts(data),
    ]);
    return { logo, scene };
  } catch {
    return {};
  }
}

/**
 * Some sources answer with an empty picture for a coin that they don't know. One that can't be read back would keep the
 * whole card from being saved.
 */
function isUsable(picture: HTMLImageElement): boolean {
  const side = 16;
  const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side });
  const pen = canvas.getContext('2d', { willReadFrequently: true });
  try {
    pen?.drawImage(picture, 0, 0, side, side);
    return pen?.getImageData(0, 0, side, side).data.some((value) => value > 0) ?? false;
  } catch {
    return false;
  }
}

/** The first of the asset's logos that comes. */
export async function tradeCardCoin(data: TradeCardData): Promise<DrawableImage | null> {
  const urls = coinUrls(data);
  return cachedPic(coinKey(urls), async () => {
    for (const url of urls) {
      const source = await remoteData(url);
      const picture = source && (await loadImg(source));
      if (picture && isUsable(picture)) return picture;
    }
    return null;
  });
}
