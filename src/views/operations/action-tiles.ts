/** Tiles for adding each type of operation, in the user's groups and order. */
import { app } from '../../app/app';
import { vc } from '../../app/vc';
import { charts } from '../../charts/charts';
import { operationActions } from '../../diary/operationActions';
import type { OperationType } from '../../diary/types';
import { forms } from '../../forms/forms';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import { cancelTileDrag, enableTileDrag } from './tile-drag';
import { vibrate, $$ } from '../../foundation/ui/elements';
import { fitMarkedTexts } from '../../foundation/ui/fit-text';

const LABELS: ReadonlyMap<string, string> = new Map(operationActions.actions);
/** The tiles with which most users begin. They are highlighted. */
const HIGHLIGHTED_ACTIONS: readonly string[] = ['buy', 'new-asset'];

export function getActionLabel(action: string): string {
  return T(LABELS.get(action) ?? action);
}

/**
 * Whether the tile of an operation is shown. The tile for moves between categories is hidden while categories are
 * switched off.
 */
function isActionAvailable(action: string): boolean {
  return action !== 'realloc' || app.categoriesOn();
}

function renderTile(action: string): Markup {
  const color = action === 'stake' ? charts.theme().accent : vc.opColor(action);
  const iconName =
    action === 'stake' ? 'lock' : action === 'new-asset' ? 'layers' : (vc.OP_STYLE[action]?.icon ?? 'plus');
  return html`<button type="button" class="op-tile ${HIGHLIGHTED_ACTIONS.includes(action) && 'first'}" data-action="${action}"><span class="op-ic" style="--c:${color}">${icon(iconName)}</span><span data-fit="10">${vc.shy(getActionLabel(action))}</span></button>`;
}

export function renderActionTiles(area: HTMLElement): void {
  cancelTileDrag();
  const groups = operationActions.groups();
  const sections = groups.map(({ id, name, items }) => {
    const heading = groups.length > 1 && html`<h3 class="hint">${T(name)}</h3>`;
    return html`<section class="op-group" data-group-id="${id}">${heading}<div class="op-actions">${items.filter(isActionAvailable).map(renderTile)}</div></section>`;
  });
  setInnerHtml(area, html`${sections}`);
  fitMarkedTexts(area);
}

/** Saves the order that the tiles have on screen. Hidden tiles move to the end of their groups. */
function saveTileOrder(area: HTMLElement): void {
  const groups = new Map(operationActions.groups().map((group) => [group.id, group]));
  const visibleActions = new Set($$('[data-action]', area).map(({ dataset }) => dataset['action'] ?? ''));
  operationActions.replace(
    $$('.op-group', area).flatMap((section) => {
      const group = groups.get(section.dataset['groupId'] ?? '');
      const tiles = $$('[data-action]', section).map(({ dataset }) => dataset['action'] ?? '');
      return group
        ? [{ ...group, items: [...tiles, ...group.items.filter((action) => !visibleActions.has(action))] }]
        : [];
    }),
  );
}

export function mountDraggableActionTiles(area: HTMLElement): void {
  renderActionTiles(area);
  enableTileDrag(area, { onDropped: () => saveTileOrder(area), onCancelled: () => renderActionTiles(area) });
}

export function openActionForm(action: string): void {
  vibrate();
  if (action === 'new-asset') forms.assetForm();
  else if (action === 'stake') QZ.staking?.form();
  else forms.opForm(action as OperationType);
}
