/*
 * Builds the markup of the drawing toolbar from the editor's active tool and the current toolbar
 * options, without changing the page or handling clicks. The vertical layout shows one button per
 * tool group, and the other layout shows every tool in a row; the remaining buttons are common to
 * both. Click handling finds the buttons by their `data-ck`, `data-ckg` and `data-ckmore`
 * attributes, so these must stay in step with it. The state is read during the call, so a change
 * shows only after the toolbar is rendered again.
 */
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import { isDrawingToolbarOptionOn } from '../../model/chart-settings';
import type { DrawingEditor } from '../edits/drawing-editor';
import { renderDrawingIconButton, renderToolIcon } from '../sheets/drawing-icons';
import type { ToolId } from '../tools/drawing';
import { DRAWING_TOOLS, TOOL_IDS } from '../tools/drawing-tools';
import { getLastUsedTool, type ToolGroup, TOOL_GROUPS } from './tool-groups';

const SEPARATOR = html`<i class="ck-sep"></i>`;

function renderToolbarButton(id: string, label: string, on?: boolean): Markup {
  return renderDrawingIconButton(html`data-ck="${id}"`, renderToolIcon(id), label, on);
}

/**
 * The separator belongs to this markup, so it disappears together with the button. A count of 0
 * shows no badge.
 */
function renderStudiesButton(count: number): Markup {
  const label = T('Индикаторы');
  return html`<button type="button" class="ck-btn ck-studies" data-ck="studies" title="${label}" aria-label="${label}">${renderToolIcon('studies')}<span>${label}</span>${count > 0 && html`<b class="ck-count num">${count}</b>`}</button>${SEPARATOR}`;
}

function renderVisibilityButton(): Markup {
  // One hidden kind is enough to make the button look pressed, even if the other kind is still
  // visible.
  const hiding = isDrawingToolbarOptionOn('hide') || isDrawingToolbarOptionOn('hideStudies');
  const picture = renderToolIcon(hiding ? 'hidden' : 'hide');
  return renderDrawingIconButton(
    html`data-ck="hide" aria-haspopup="menu"`,
    picture,
    T('Скрыть рисунки и индикаторы'),
    hiding,
  );
}

export function renderDrawingToolbar(
  { tool, host }: DrawingEditor,
  isVertical: boolean,
  hasStudiesButton: boolean,
): Markup {
  const toolButton = (id: ToolId): Markup => renderToolbarButton(id, T(DRAWING_TOOLS[id].name), id === tool);
  const groupButtons = (group: ToolGroup): Markup => {
    // The group's button is the last used tool itself, so one click selects it. It looks pressed
    // only if that tool is also the active one.
    const lastUsed = toolButton(getLastUsedTool(group));
    // A group with one tool has nothing to choose from. Without the `data-ckg` wrapper, a right
    // click on it opens no group menu either.
    if (group.tools.length === 1) return lastUsed;
    return html`<div class="ck-group" data-ckg="${group.id}">${lastUsed}<button type="button" class="ck-more" data-ckmore="${group.id}" aria-haspopup="menu" aria-label="${T('Другие инструменты')}">${renderToolIcon('more')}</button></div>`;
  };
  const parts = [
    hasStudiesButton && renderStudiesButton(host.studyCount()),
    renderToolbarButton('cursor', T('Курсор'), tool === null),
    isVertical ? TOOL_GROUPS.map(groupButtons) : TOOL_IDS.map(toolButton),
    SEPARATOR,
    renderToolbarButton('magnet', T('Магнит: точки встают на цены свечи'), isDrawingToolbarOptionOn('magnet')),
    renderToolbarButton('keep', T('Рисовать несколько подряд'), isDrawingToolbarOptionOn('keep')),
    renderToolbarButton('lock', T('Закрепить все рисунки'), isDrawingToolbarOptionOn('lock')),
    renderVisibilityButton(),
    SEPARATOR,
    renderToolbarButton('undo', T('Отменить последнее изменение')),
    renderToolbarButton('erase', T('Ластик'), tool === 'erase'),
    renderToolbarButton('clear', T('Удалить все рисунки')),
  ];
  return html`${parts}`;
}
