/** How far the price of each asset has moved since it was bought. */
import { isShownMoney } from '../../../app/kit/money-shown';
import { state } from '../../../app/state';
import { engine } from '../../../diary/engine';
import type { Asset } from '../../../diary/types';
import { DUST } from '../../../diary/ledger/allocation';
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import type { Card, Context } from '../parts/card';
import { choose, chosenList } from '../parts/choices';
import { assetColor, assetLabel, filterSheet } from '../parts/filter-sheet';
import { nothing, toned } from '../parts/pieces';
import './perf.css';
import { renew } from '../../../foundation/ui/reconcile-html';
import { pct, priceDec } from '../../../foundation/text/numbers';
import { moneyText } from '../../../foundation/text/money';

interface Move {
  asset: Asset;
  avg: number;
  p: number;
  ch: number;
}

function quoted(asset: Asset): boolean {
  return asset.kind === 'market' && !engine.isStable(asset) && !isShownMoney(asset);
}

function moves({ live }: Context): Move[] {
  const hidden = chosenList('perfHidden') ?? [];
  const found = Object.entries(engine.qtyNow()).flatMap(([id, units]) => {
    const asset = engine.asset(id);
    if (!asset || !quoted(asset) || units <= DUST || hidden.includes(id)) return [];
    const avg = engine.avgPrice(id) ?? 0;
    const p = state.prices[id]?.p || live?.a[id]?.p || 0;
    return avg > 0 && p > 0 ? { asset, avg, p, ch: p / avg - 1 } : [];
  });
  return found.toSorted((a, b) => b.ch - a.ch);
}

function dollars(price: number): string {
  return moneyText(price, 'USD', { dec: priceDec(price) });
}

function moveRow({ asset, avg, p, ch }: Move, scale: number): Markup {
  const prices = { a: dollars(avg), p: dollars(p) };
  const width = ((Math.abs(ch) / scale) * 50).toFixed(2);
  return html`<div class="an-move" title="${T('Средняя цена покупки {a} · сейчас {p}', prices)}">
    <span><b class="ell">${asset.ticker}</b><small class="ell">${prices.a} → ${prices.p}</small></span>
    <span class="an-track"><i class="${ch < 0 ? 'neg' : 'pos'}" style="width:${width}%"></i></span>${toned(pct(ch))}</div>`;
}

function content(context: Context): Markup {
  const rows = moves(context);
  const scale = Math.max(0.0001, ...rows.map(({ ch }) => Math.abs(ch)));
  const list = html`<div class="an-moves" style="--n:${rows.length}">${rows.map((move) => moveRow(move, scale))}</div>`;
  return html`<p class="hint">${T('С покупки: цена сейчас к средней цене покупки')}</p>
    ${rows.length > 0 ? list : nothing('В портфеле нет активов с ценой покупки')}`;
}

function perfFilter(_: Context, rebuild: () => void): void {
  const assets = engine.activeAssets().filter(quoted);
  const listed = assets.map(({ id }) => id);
  const hidden = chosenList('perfHidden') ?? [];
  // An archived asset has no row, and stays left out until everything is asked for.
  const known = [...new Set([...listed, ...hidden])];
  filterSheet({
    title: 'Какие активы показать',
    presets: [
      ['Все', known],
      ['Снять всё', []],
    ],
    sections: [
      { ticks: assets.map((asset) => ({ key: asset.id, label: assetLabel(asset), color: assetColor(asset) })) },
    ],
    empty: 'Нет активов с котировкой',
    ticked: listed.filter((id) => !hidden.includes(id)),
    apply(ticked) {
      const left = known.filter((id) => !ticked.has(id));
      choose('perfHidden', left);
      rebuild();
    },
  });
}

export const perf: Card = {
  id: 'perf',
  title: () => 'Изменение цен активов',
  filter: perfFilter,
  build(place) {
    const refresh = (context: Context): unknown => renew(place.body, content(context));
    refresh(place);
    return { refresh };
  },
};
