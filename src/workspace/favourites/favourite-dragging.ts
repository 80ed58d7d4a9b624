/** Lets the user reorder favourites and their groups by drag and drop. */
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import { moveFavourite, moveFavouriteGroup } from './changes';
import { getDropIndex } from './drop-index';
import { findFavouriteGroup, getFavourites } from './favourites-store';
import { $$, $ } from '../../foundation/ui/elements';

type DraggedEntry = { item: string } | { group: string };

/**
 * The group under the pointer, and the row or group (`beside`) next to which the dragged entry would be inserted. If
 * `beside` is null, the entry becomes the last one of the group.
 */
interface DropTarget {
  section: HTMLElement;
  beside: HTMLElement | null;
  below: boolean;
}

const DROP_CLASSES = ['wl-drop-before', 'wl-drop-after', 'wl-drop-in'];

function findDropTarget(event: DragEvent, dragged: DraggedEntry): DropTarget | null {
  const section = findClosestTarget(event, '[data-wgroup]');
  if (!section) return null;
  const neighbour = 'item' in dragged ? findClosestTarget(event, '[data-witem]') : section;
  const box = ('item' in dragged ? neighbour : $('.wl-head', section))?.getBoundingClientRect();
  return { section, beside: neighbour, below: box !== undefined && event.clientY > box.top + box.height / 2 };
}

function applyDrop(dragged: DraggedEntry, { section, beside: neighbour, below: isBelow }: DropTarget): void {
  const group = findFavouriteGroup(section.dataset['wgroup']);
  if (!group) return;
  if ('group' in dragged) {
    const ids = getFavourites().groups.map(({ id }) => id);
    moveFavouriteGroup(dragged.group, getDropIndex(ids.indexOf(dragged.group), ids.indexOf(group.id), isBelow));
    return;
  }
  const ids = group.items.map(({ id }) => id);
  const over = ids.indexOf(neighbour?.dataset['witem'] ?? '');
  moveFavourite(dragged.item, group.id, over < 0 ? null : getDropIndex(ids.indexOf(dragged.item), over, isBelow));
}

export function enableFavouriteDragging(panelElement: HTMLElement, signal: AbortSignal): void {
  let dragged: DraggedEntry | null = null;

  const removeClasses = (marks: readonly string[]): void => {
    for (const element of $$(marks.map((mark) => `.${mark}`).join(), panelElement)) element.classList.remove(...marks);
  };
  const start = (event: DragEvent): void => {
    const source = findClosestTarget(event, '[data-witem]') ?? findClosestTarget(event, '.wl-head')?.parentElement;
    if (!source) return event.preventDefault();
    const { witem, wgroup = '' } = source.dataset;
    dragged = witem ? { item: witem } : { group: wgroup };
    event.dataTransfer?.setData('text/plain', JSON.stringify(dragged));
    if (event.dataTransfer) event.dataTransfer.effectAllowed = 'move';
    source.classList.add('wl-dragged');
    panelElement.classList.add('wl-dragging');
  };
  const over = (event: DragEvent): void => {
    const target = dragged && findDropTarget(event, dragged);
    removeClasses(DROP_CLASSES);
    if (!target) return;
    event.preventDefault();
    const { section, beside: neighbour, below: isBelow } = target;
    if (!neighbour) section.classList.add('wl-drop-in');
    else if (!neighbour.matches('.wl-dragged')) neighbour.classList.add(isBelow ? 'wl-drop-after' : 'wl-drop-before');
  };
  const end = (): void => {
    dragged = null;
    removeClasses([...DROP_CLASSES, 'wl-dragged']);
    panelElement.classList.remove('wl-dragging');
  };
  const drop = (event: DragEvent): void => {
    const droppedEntry = dragged;
    const target = droppedEntry && findDropTarget(event, droppedEntry);
    // The drag must end before the list is drawn again, because a removed row doesn't receive `dragend`.
    end();
    if (!target) return;
    event.preventDefault();
    applyDrop(droppedEntry, target);
  };

  panelElement.addEventListener('dragstart', start, { signal });
  panelElement.addEventListener('dragover', over, { signal });
  panelElement.addEventListener('drop', drop, { signal });
  panelElement.addEventListener('dragend', end, { signal });
}
