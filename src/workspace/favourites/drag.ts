/** Lets the user reorder favourites and their groups by drag and drop. */
import { closestTarget } from '../../foundation/ui/click-delegation';
import { move, moveGroup } from './changes';
import { getDropIndex } from './drop-index';
import { findGroup, state } from './record';
import { $$, $ } from '../../foundation/ui/elements';

type Dragged = { item: string } | { group: string };

/** The group under the pointer, and the row or group next to which the dragged entry would be inserted. */
interface Target {
  section: HTMLElement;
  beside: HTMLElement | null;
  below: boolean;
}

const DROP_MARKS = ['wl-drop-before', 'wl-drop-after', 'wl-drop-in'];

function targetOf(event: DragEvent, dragged: Dragged): Target | null {
  const section = closestTarget(event, '[data-wgroup]');
  if (!section) return null;
  const neighbour = 'item' in dragged ? closestTarget(event, '[data-witem]') : section;
  const box = ('item' in dragged ? neighbour : $('.wl-head', section))?.getBoundingClientRect();
  return { section, beside: neighbour, below: box !== undefined && event.clientY > box.top + box.height / 2 };
}

function land(dragged: Dragged, { section, beside: neighbour, below: isBelow }: Target): void {
  const group = findGroup(section.dataset['wgroup']);
  if (!group) return;
  if ('group' in dragged) {
    const ids = state().groups.map(({ id }) => id);
    moveGroup(dragged.group, getDropIndex(ids.indexOf(dragged.group), ids.indexOf(group.id), isBelow));
    return;
  }
  const ids = group.items.map(({ id }) => id);
  const over = ids.indexOf(neighbour?.dataset['witem'] ?? '');
  move(dragged.item, group.id, over < 0 ? null : getDropIndex(ids.indexOf(dragged.item), over, isBelow));
}

export function dragToReorder(host: HTMLElement, signal: AbortSignal): void {
  let dragged: Dragged | null = null;

  const removeClasses = (marks: readonly string[]): void => {
    for (const element of $$(marks.map((mark) => `.${mark}`).join(), host)) element.classList.remove(...marks);
  };
  const start = (event: DragEvent): void => {
    const source = closestTarget(event, '[data-witem]') ?? closestTarget(event, '.wl-head')?.parentElement;
    if (!source) return event.preventDefault();
    const { witem, wgroup = '' } = source.dataset;
    dragged = witem ? { item: witem } : { group: wgroup };
    event.dataTransfer?.setData('text/plain', JSON.stringify(dragged));
    if (event.dataTransfer) event.dataTransfer.effectAllowed = 'move';
    source.classList.add('wl-dragged');
    host.classList.add('wl-dragging');
  };
  const over = (event: DragEvent): void => {
    const target = dragged && targetOf(event, dragged);
    removeClasses(DROP_MARKS);
    if (!target) return;
    event.preventDefault();
    const { section, beside: neighbour, below: isBelow } = target;
    if (!neighbour) section.classList.add('wl-drop-in');
    else if (!neighbour.matches('.wl-dragged')) neighbour.classList.add(isBelow ? 'wl-drop-after' : 'wl-drop-before');
  };
  const end = (): void => {
    dragged = null;
    removeClasses([...DROP_MARKS, 'wl-dragged']);
    host.classList.remove('wl-dragging');
  };
  const drop = (event: DragEvent): void => {
    const droppedEntry = dragged;
    const target = droppedEntry && targetOf(event, droppedEntry);
    // The drag must end before the list is drawn again, because a removed row doesn't receive `dragend`.
    end();
    if (!target) return;
    event.preventDefault();
    land(droppedEntry, target);
  };

  host.addEventListener('dragstart', start, { signal });
  host.addEventListener('dragover', over, { signal });
  host.addEventListener('drop', drop, { signal });
  host.addEventListener('dragend', end, { signal });
}
