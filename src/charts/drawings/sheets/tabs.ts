/*
 * Links tab buttons to their panels and keeps the selected state, the Tab-key order and the
 * visible panel in step. Tabs and panels are paired by position under the root, so both must stand
 * in the same order. Clicks, keys and the returned function all go through one shared step.
 */
import { $$ } from '../../../foundation/ui/elements';

/**
 * Makes the tabs under `root` work and opens the first one. Returns a function that opens the tab which contains an
 * element.
 */
export function bindTabs(root: HTMLElement): (element: Element) => void {
  const tabs = $$('[role="tab"]', root);
  const panels = $$('[role="tabpanel"]', root);
  const open = (shown: number): void => {
    tabs.forEach((tab, at) => {
      tab.classList.toggle('active', at === shown);
      tab.setAttribute('aria-selected', String(at === shown));
      tab.tabIndex = at === shown ? 0 : -1;
    });
    panels.forEach((panel, at) => (panel.hidden = at !== shown));
  };
  tabs.forEach((tab, at) => {
    const last = tabs.length - 1;
    const keys = new Map([
      ['ArrowRight', at === last ? 0 : at + 1],
      ['ArrowLeft', at === 0 ? last : at - 1],
      ['Home', 0],
      ['End', last],
    ]);
    tab.addEventListener('click', () => open(at));
    tab.addEventListener('keydown', (event) => {
      const to = keys.get(event.key);
      if (to === undefined) return;
      event.preventDefault();
      open(to);
      tabs[to]?.focus();
    });
  });
  open(0);
  // The element must lie in one of the panels: otherwise the index is -1, which matches no tab and
  // hides every panel.
  return (element) => open(panels.findIndex((panel) => panel.contains(element)));
}
