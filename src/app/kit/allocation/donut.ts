/** The allocation of the portfolio as a ring chart with a legend. A click on a category shows its assets. */
import type { LiveView } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { QZ } from '../../../foundation/qz';
import { areCategoriesEnabled } from '../../pages/tabs';
import { fitDonutToBox } from './fit-donut';
import { renderAllocationDonut } from './donut-markup';
import { buildAllocationDonutData } from './donut-data';
import './donut.css';
import { fitMarkedTexts } from '../../../foundation/ui/fit-text';
import { vibrate, setText } from '../../../foundation/ui/elements';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';

export interface AllocationDonutOptions {
  /** The diameter of the ring in px. */
  size?: number;
  /** The thickness of the ring in px. */
  thick?: number;
  /** Whether the legend stands below the ring instead of beside it. */
  stack?: boolean;
  /** Whether the legend shows amounts. */
  money?: boolean;
  /** An element that shows the number of segments. */
  pill?: Element | null;
  /** Called when the chart has switched from all categories to the assets of one, or back. */
  onPaint?(): void;
}

export interface AllocationDonut {
  update(live: LiveView): void;
  /** Enlarges the chart to fill a box of this size in px. If the box is too small, the chart keeps its normal size. */
  fit(width: number, height: number): void;
  /** Returns the category whose assets are shown; null if the chart shows the whole portfolio. */
  drill(): string | null;
  /** Shows the assets of the category `cat`, or all categories if `cat` is null or omitted. */
  open(cat?: string | null): void;
  destroy(): void;
}

/** How long the old chart takes to fade out before the new one fades in. The style sheet animates both. */
const LEAVES_MS = 200;
const ENTERS_MS = 260;

/** Creates the allocation chart in `host`. It is empty until the first `update`. */
export function createAllocationDonut(host: HTMLElement, options: AllocationDonutOptions = {}): AllocationDonut {
  const { size = 150, thick = 20, stack = false, money = false, pill, onPaint } = options;
  const life = new AbortController();
  let live: LiveView | null = null;
  let openedCategory: string | null = null;
  let busy = false;
  let rows = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function paint(): void {
    if (!live) return;
    const ring = buildAllocationDonutData(live, openedCategory);
    openedCategory = ring.openCategory?.cat ?? null;
    rows = ring.segments.length + (openedCategory === null ? 0 : 1);
    if (
      reconcileHtml(
        host,
        renderAllocationDonut(ring, live, {
          size,
          thickness: thick,
          hasLegendBelow: stack,
          hasAmounts: money,
          canOpenCategories: areCategoriesEnabled(),
        }),
      )
    )
      fitMarkedTexts(host);
    const n = ring.segments.length;
    if (pill) setText(pill, openedCategory === null ? T('{n} категорий', { n }) : T('Активов: {n}', { n }));
  }

  function open(cat: string | null = null): void {
    if (busy || cat === openedCategory || !live) return;
    const back = cat === null;
    const state = (name: string): void => {
      const body = host.firstElementChild;
      body?.classList.remove('leaves', 'enters');
      body?.classList.toggle('back', back);
      if (name) body?.classList.add(name);
    };
    busy = true;
    vibrate();
    state('leaves');
    timer = setTimeout(() => {
      openedCategory = cat;
      paint();
      onPaint?.();
      state('enters');
      // Reading a size makes the browser apply the class before the class is removed again. Otherwise there would be no
      // animation.
      void host.offsetWidth;
      state('');
      timer = setTimeout(() => {
        busy = false;
      }, ENTERS_MS);
    }, LEAVES_MS);
  }

  /** Returns whether the click was handled. */
  function press(target: Element): boolean {
    const found = target.closest<HTMLElement>('[data-sdback],[data-sdcat],[data-sdasset],[data-sdring]');
    if (!found) return false;
    const { sdback, sdcat, sdasset } = found.dataset;
    if (sdback !== undefined) open();
    else if (sdcat !== undefined) open(sdcat);
    else if (sdasset !== undefined)
      QZ.forms?.assetDetail?.(sdasset, openedCategory === null ? {} : { cat: openedCategory });
    else return pressRing(target);
    return true;
  }

  function pressRing(target: Element): boolean {
    const key = target.closest('[data-key]')?.getAttribute('data-key');
    if (!areCategoriesEnabled() || (openedCategory === null && !key?.startsWith('c:'))) return false;
    open(openedCategory === null ? key?.slice(2) : null);
    return true;
  }

  host.addEventListener(
    'click',
    (event) => {
      if (event.target instanceof Element && press(event.target)) event.stopPropagation();
    },
    { signal: life.signal },
  );

  return {
    update(next) {
      live = next;
      if (!busy) paint();
    },
    fit(width, height) {
      if (!(width > 0 && height > 0 && rows > 0)) return;
      const found = fitDonutToBox(width, height, rows, size);
      host.style.setProperty('--sd-f', found ? found.scale.toFixed(2) : '');
      host.style.setProperty('--sd-ring', found ? `${found.ring}px` : '');
      fitMarkedTexts(host);
    },
    drill: () => openedCategory,
    open,
    destroy() {
      clearTimeout(timer);
      life.abort();
    },
  };
}
