/** A sheet in which the user creates a group of favourites, or renames, moves and deletes one. */
import { bindButtonClicks } from '../../charts/widgets/chart-controls';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import type { DisposableStore } from '../kit/disposable-store';
import { openSheetOwnedBy } from '../kit/owned-sheet';
import { createFavouriteGroup, moveFavouriteGroup, removeFavouriteGroup, renameFavouriteGroup } from './changes';
import { type FavouriteGroup, MAX_NAME_LENGTH } from './favourites-model';
import { getFavourites } from './favourites-store';
import { $, setText } from '../../foundation/ui/elements';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';

function renderGroupForm(group?: FavouriteGroup): Markup {
  const tools = html`<div class="wl-group-tools">
    <button type="button" class="btn sm" data-step="-1">${icon('chevU')}${T('Выше')}</button>
    <button type="button" class="btn sm" data-step="1">${icon('chevD')}${T('Ниже')}</button>
    <button type="button" class="btn sm danger" data-delete>${T('Удалить раздел')}</button></div>`;
  return html`<div class="form"><label class="field"><span class="field-l">${T('Название раздела')}</span>
    <span class="in"><input type="text" maxlength="${MAX_NAME_LENGTH}" autocomplete="off" value="${group?.name}"></span>
    <span class="err" role="alert"></span></label>${group && tools}</div>`;
}

function confirmRemoval(): Promise<boolean> {
  const text = T('Раздел и его избранные инструменты будут удалены. Данные портфеля сохранятся.');
  return askToConfirm(T('Удалить раздел?'), text, T('Удалить'), true);
}

export function openFavouriteGroupSheet(ownerDisposables: DisposableStore, group?: FavouriteGroup): void {
  const save = (): void => {
    const name = field?.value.trim();
    if (name && (group ? renameFavouriteGroup(group.id, name) : createFavouriteGroup(name))) sheet.close();
    else setText($('.err', sheet.body), name ? T('Не удалось сохранить раздел') : T('Введите название раздела'));
  };
  const { sheet, life: disposables } = openSheetOwnedBy(ownerDisposables, {
    title: group ? T('Настроить раздел') : T('Создать раздел'),
    body: renderGroupForm(group),
    buttons: [
      { text: T('Отмена'), onClick: (open) => open.close() },
      { text: T('Сохранить'), cls: 'primary', onClick: save },
    ],
  });
  const field = $<HTMLInputElement>('input', sheet.body);
  field?.focus({ preventScroll: true });
  field?.select();
  if (!group) return;
  bindButtonClicks(sheet.body, disposables.signal, {
    step: (offset) =>
      moveFavouriteGroup(group.id, getFavourites().groups.findIndex(({ id }) => id === group.id) + Number(offset)),
    async delete() {
      if (!(await confirmRemoval())) return;
      removeFavouriteGroup(group.id);
      sheet.close();
    },
  });
}
