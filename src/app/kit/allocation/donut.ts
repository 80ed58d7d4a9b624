/** The structure of the portfolio as a ring with a legend. A press on a category turns it into what that category holds. */
import type { LiveView } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { QZ } from '../../../foundation/qz';
import { categoriesOn } from '../../pages/tabs';
import { fitDonutToBox } from './fit-donut';
import { allocationDonutMarkup } from './donut-markup';
import { buildAllocationDonutData } from './donut-data';
import './donut.css';
import { fitAll } from '../../../foundation/ui/fit-text';
import { haptic, setText } from '../../../foundation/ui/elements';
import { renew } from '../../../foundation/ui/reconcile-html';

export interface AllocationDonutOptions {
  /** The side of the ring and its width, in px. */
  size?: number;
  thick?: number;
  /** The legend under the ring instead of beside it. */
  stack?: boolean;
  /** Sums of money in the legend. */
  money?: boolean;
  /** Told how many parts there are. */
  pill?: Element | null;
  /** After each animated change. */
  onPaint?(): void;
}

export interface AllocationDonut {
  update(live: LiveView): void;
  /** Grows with a box of this size. */
  fit(width: number, height: number): void;
  /** The category shown from inside. */
  drill(): string | null;
  /** Shows a category from inside, or all of them. */
  open(cat?: string | null): void;
  destroy(): void;
}

/** The old ring leaves, then the new one comes in; the style sheet moves both. */
const LEAVES_MS = 200;
const ENTERS_MS = 260;

export function StructDonut(host: HTMLElement, options: AllocationDonutOptions = {}): AllocationDonut {
  const { size = 150, thick = 20, stack = false, money = false, pill, onPaint } = options;
  const life = new AbortController();
  let live: LiveView | null = null;
  let inside: string | null = null;
  let busy = false;
  let rows = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function paint(): void {
    if (!live) return;
    const ring = buildAllocationDonutData(live, inside);
    inside = ring.inside?.cat ?? null;
    rows = ring.parts.length + (inside === null ? 0 : 1);
    if (renew(host, allocationDonutMarkup(ring, live, { size, thick, stack, money, opens: categoriesOn() })))
      fitAll(host);
    const n = ring.parts.length;
    if (pill) setText(pill, inside === null ? T('{n} категорий', { n }) : T('Активов: {n}', { n }));
  }

  function open(cat: string | null = null): void {
    if (busy || cat === inside || !live) return;
    const back = cat === null;
    const state = (name: string): void => {
      const body = host.firstElementChild;
      body?.classList.remove('leaves', 'enters');
      body?.classList.toggle('back', back);
      if (name) body?.classList.add(name);
    };
    busy = true;
    haptic();
    state('leaves');
    timer = setTimeout(() => {
      inside = cat;
      paint();
      onPaint?.();
      state('enters');
      // Reading a size makes the browser take the state in before it goes again.
      void host.offsetWidth;
      state('');
      timer = setTimeout(() => {
        busy = false;
      }, ENTERS_MS);
    }, LEAVES_MS);
  }

  /** Whether the press was the ring's own. */
  function press(target: Element): boolean {
    const found = target.closest<HTMLElement>('[data-sdback],[data-sdcat],[data-sdasset],[data-sdring]');
    if (!found) return false;
    const { sdback, sdcat, sdasset } = found.dataset;
    if (sdback !== undefined) open();
    else if (sdcat !== undefined) open(sdcat);
    else if (sdasset !== undefined) QZ.forms?.assetDetail?.(sdasset, inside === null ? {} : { cat: inside });
    else return pressRing(target);
    return true;
  }

  function pressRing(target: Element): boolean {
    const key = target.closest('[data-key]')?.getAttribute('data-key');
    if (!categoriesOn() || (inside === null && !key?.startsWith('c:'))) return false;
    open(inside === null ? key?.slice(2) : null);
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
      fitAll(host);
    },
    drill: () => inside,
    open,
    destroy() {
      clearTimeout(timer);
      life.abort();
    },
  };
}
