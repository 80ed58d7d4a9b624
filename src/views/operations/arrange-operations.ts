/** A sheet in which the user arranges the tiles of the operations screen in groups. */
import { operationActions, type ShortcutGroup } from '../../diary/operationActions';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { getActionLabel } from './action-tiles';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { setHtml } from '../../foundation/ui/elements';
import { askText } from '../../foundation/ui/sheets/dialogs';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

function renderButton(actionName: string, iconName: string, label: string, disabled: boolean): Markup {
  return html`<button type="button" class="icon-btn" data-act="${actionName}" title="${label}" aria-label="${label}" ${disabled && html`disabled`}>${icon(iconName)}</button>`;
}

function renderTileRow(action: string, index: number, group: ShortcutGroup, groups: readonly ShortcutGroup[]): Markup {
  const options = groups.map(
    ({ id, name }) => html`<option value="${id}" ${id === group.id && html`selected`}>${T(name)}</option>`,
  );
  return html`<div class="arr-r" data-item="${action}"><span class="ell">${getActionLabel(action)}</span>
    <span class="in"><select aria-label="${T('Группа операции')}">${options}</select>${icon('chevD')}</span>
    ${renderButton('up', 'chevU', T('Выше'), index === 0)}${renderButton('down', 'chevD', T('Ниже'), index === group.items.length - 1)}</div>`;
}

function renderGroup(group: ShortcutGroup, index: number, groups: readonly ShortcutGroup[]): Markup {
  return html`<section class="arr-g" data-group-id="${group.id}"><header><h3 class="ell">${T(group.name)}</h3>
    ${renderButton('group-up', 'chevU', T('Выше'), index === 0)}${renderButton('group-down', 'chevD', T('Ниже'), index === groups.length - 1)}
    ${renderButton('rename', 'edit', T('Переименовать'), false)}${renderButton('remove', 'trash', T('Удалить группу'), groups.length === 1)}</header>
    ${group.items.map((action, tileIndex) => renderTileRow(action, tileIndex, group, groups))}</section>`;
}

/**
 * What the buttons of each group and of each tile do. `item` is the tile to which the clicked button belongs, or empty
 * for a button of the group itself.
 */
const BUTTON_ACTIONS: Record<string, (group: ShortcutGroup, item: string) => unknown> = {
  'group-up': ({ id }) => operationActions.moveGroup(id, -1),
  'group-down': ({ id }) => operationActions.moveGroup(id, 1),
  remove: ({ id }) => operationActions.remove(id),
  rename: async ({ id, name }) => {
    const newName = await askText(T('Название группы'), T('Название'), name);
    if (newName !== null) operationActions.rename(id, newName);
  },
  up: ({ id, items }, item) => operationActions.move(item, id, items.indexOf(item) - 1),
  down: ({ id, items }, item) => operationActions.move(item, id, items.indexOf(item) + 1),
};

async function addGroup(): Promise<void> {
  const newName = await askText(T('Новая группа операций'), T('Название'));
  if (newName !== null) operationActions.create(newName);
}

/**
 * Finds the group and the tile to which an element of the sheet belongs. The group is missing if another device has
 * deleted it meanwhile.
 */
function findGroupAndTile(target: Element): { group: ShortcutGroup | undefined; item: string } {
  const id = target.closest<HTMLElement>('[data-group-id]')?.dataset['groupId'];
  const item = target.closest<HTMLElement>('[data-item]')?.dataset['item'] ?? '';
  return { group: operationActions.groups().find((one) => one.id === id), item };
}

/**
 * Opens the sheet for arranging the tiles. `onChange` is called when the sheet opens and after changes, so that the
 * caller can draw the tiles again.
 */
export function openOperationTileArranger(onChange: () => void): Sheet {
  const draw = (): void => {
    if (sheet.closed) return;
    setHtml(sheet.body, html`${operationActions.groups().map(renderGroup)}`);
    onChange();
  };
  const sheet = openSheet({
    title: T('Группы и порядок операций'),
    stack: true,
    buttons: [
      { text: T('Готово'), cls: 'primary', onClick: ({ close }) => close() },
      { text: T('Добавить группу'), icon: 'plus', onClick: () => void addGroup().then(draw) },
    ],
  });
  sheet.body.addEventListener('click', (event) => {
    const button = findClosestTarget(event, '[data-act]');
    if (!button) return;
    const { group, item } = findGroupAndTile(button);
    void Promise.resolve(group && BUTTON_ACTIONS[button.dataset['act'] ?? '']?.(group, item)).then(draw);
  });
  sheet.body.addEventListener('change', ({ target }) => {
    if (!(target instanceof HTMLSelectElement)) return;
    operationActions.move(findGroupAndTile(target).item, target.value);
    draw();
  });
  draw();
  return sheet;
}
