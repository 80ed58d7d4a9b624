/** Adds pictures to a message or a post, and shows them in its form. */
import { getErrorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import type { PickedFile } from '../../foundation/storage/file-dialogs';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { MAX_PICTURES } from './messages';
import type { Picture } from './outbox';
import './pictures.css';
import { setLoadingOverlay } from '../../foundation/ui/loading-overlay';
import { toast } from '../../foundation/ui/toasts';

const LARGEST_FILE = 25 * 1024 * 1024;
const LONGEST_SIDE = 1600;

/**
 * Adds the chosen files, each scaled down to at most `largestKb` kilobytes. Files beyond `MAX_PICTURES` are ignored. If
 * a file is too large or can't be opened, an error is shown and the remaining files are skipped.
 */
export async function addPictures(pictures: Picture[], files: readonly PickedFile[], largestKb: number): Promise<void> {
  try {
    for (const { bytes } of files.slice(0, MAX_PICTURES - pictures.length)) {
      setLoadingOverlay(true);
      if (bytes.length > LARGEST_FILE) throw new Error(T('Фото больше 25 МБ'));
      const picture = await QZ.profile?.fitJpeg(bytes, LONGEST_SIDE, largestKb).catch(() => null);
      if (!picture) throw new Error(T('Не получилось открыть фото — выберите JPG или PNG'));
      if (pictures.length < MAX_PICTURES) pictures.push(picture);
    }
  } catch (error) {
    toast(getErrorMessage(error), 'err');
  } finally {
    setLoadingOverlay(false);
  }
}

/**
 * Returns the tiles of the pictures with a button to add one, and `extraButton` beside this button. Both buttons are
 * left out when there are `MAX_PICTURES` pictures.
 */
export function renderEditablePictureTiles(pictures: readonly Picture[], extraButton?: MarkupPart): Markup {
  const tiles = pictures.map(
    ({ data }, place) =>
      html`<span><img alt="" src="data:image/jpeg;base64,${data}"><button type="button" data-unpin="${place}" aria-label="${T('Убрать')}">${icon('close')}</button></span>`,
  );
  const add = html`${extraButton}<button type="button" data-pick>${icon('image')}${T('Добавить')}</button>`;
  return html`<div class="pic-tiles">${tiles}${pictures.length < MAX_PICTURES && add}</div>`;
}
