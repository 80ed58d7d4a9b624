/** The images on trade cards. They stay decoded while the app runs, so that later cards are complete at once. */
import { getActiveSkin } from '../../app/appearance/skins';
import { engine } from '../../diary/engine';
import { logos } from '../../foundation/logos';
import { decodeImageOffThread, type DrawableImage } from '../../foundation/pictures/decode-image';
import { QZ } from '../../foundation/qz';
import type { TradeCardData } from './trade-card-data';
import { fetchImageAsDataUrl, convertSvgToDataUrl } from './remote-image';

export interface TradeCardImages {
  /** The app's logo in the colours of the theme. */
  logo?: DrawableImage | null;
  scene?: DrawableImage | null;
  /** The asset's logo. */
  coin?: DrawableImage | null;
}

const imageCache = new Map<string, { load: Promise<DrawableImage | null>; picture: DrawableImage | null }>();

export function loadImage(source: string, image = new Image()): Promise<HTMLImageElement | null> {
  image.src = source;
  return image.decode().then(
    () => image,
    () => null,
  );
}

/**
 * Loads the card's background image and decodes it in another thread. Otherwise drawing a large image would delay the
 * opening of the sheet.
 */
async function loadScene(source: string): Promise<DrawableImage | null> {
  const image = await loadImage(source);
  return image && ((await decodeImageOffThread(image)) ?? image);
}

/** Loads an image once. After a failure the next card tries again. */
function loadCachedImage(key: string, loader: () => Promise<DrawableImage | null>): Promise<DrawableImage | null> {
  const known = imageCache.get(key);
  if (known) return known.load;
  const load: Promise<DrawableImage | null> = loader().then((image) => {
    if (image) imageCache.set(key, { load, picture: image });
    else imageCache.delete(key);
    return image;
  });
  imageCache.set(key, { load, picture: null });
  return load;
}

function getLogoCacheKey(): string {
  return `logo:${getActiveSkin().id}`;
}

function getLogoUrl(): string {
  const { id } = getActiveSkin();
  if (id === 'wallst') return 'img/wallst/crest-mark.svg';
  return convertSvgToDataUrl(String(QZ.jvLogo?.(id, { id: 'card' }) ?? ''));
}

function getSceneUrl(data: TradeCardData): string | null {
  return QZ.card?.sceneSrc(QZ.card.skin(), QZ.card.mood(data).good) ?? null;
}

function listAssetLogoUrls({ op }: TradeCardData): string[] {
  return logos.urls(engine.asset(op.asset));
}

const createSceneCacheKey = (source: string | null): string => `scene:${source}`;
const createAssetLogoCacheKey = (urls: readonly string[]): string => `coin:${urls.join('|')}`;

/**
 * Returns the images that are decoded already, and null for the others. `needScene` is whether the card has a
 * background image at all.
 */
export function getCachedTradeCardImages(data: TradeCardData): Required<TradeCardImages> & { needScene: boolean } {
  const source = getSceneUrl(data);
  const [logo = null, scene = null, coin = null] = [
    getLogoCacheKey(),
    createSceneCacheKey(source),
    createAssetLogoCacheKey(listAssetLogoUrls(data)),
  ].map((key) => imageCache.get(key)?.picture);
  return { logo, scene, coin, needScene: source !== null };
}

/**
 * Loads the images that are part of the app, and the card's fonts. The card stays invisible until they have loaded, but
 * only for a short time. The promise never rejects: after an error, the images are missing from the result.
 */
export async function loadTradeCardImages(data: TradeCardData): Promise<TradeCardImages> {
  try {
    const source = getSceneUrl(data);
    const [logo, scene] = await Promise.all([
      loadCachedImage(getLogoCacheKey(), () => loadImage(getLogoUrl())),
      source === null ? null : loadCachedImage(createSceneCacheKey(source), () => loadScene(source)),
      QZ.card?.loadFonts(data),
    ]);
    return { logo, scene };
  } catch {
    return {};
  }
}

/**
 * Whether the image can be used on the card. Some sources return an empty image for unknown coins. Others don't allow
 * the canvas to be read afterwards, so that the card couldn't be saved.
 */
function isUsable(image: HTMLImageElement): boolean {
  const side = 16;
  const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side });
  const canvasContext = canvas.getContext('2d', { willReadFrequently: true });
  try {
    canvasContext?.drawImage(image, 0, 0, side, side);
    return canvasContext?.getImageData(0, 0, side, side).data.some((value) => value > 0) ?? false;
  } catch {
    return false;
  }
}

/** Returns the first of the asset's logos that can be loaded, or null if there is none. */
export async function loadAssetLogo(data: TradeCardData): Promise<DrawableImage | null> {
  const urls = listAssetLogoUrls(data);
  return loadCachedImage(createAssetLogoCacheKey(urls), async () => {
    for (const url of urls) {
      const source = await fetchImageAsDataUrl(url);
      const image = source && (await loadImage(source));
      if (image && isUsable(image)) return image;
    }
    return null;
  });
}
