/** A small portfolio for the page that shows the kit. */
import { coin, icon } from '../foundation/icons';
import { html, type Markup } from '../foundation/markup';
import { util } from '../foundation/util';

interface Sample {
  id: string;
  name: string;
  color: string;
  units: number;
  price: number;
  day: number;
  cost: number;
}

const ROWS: [string, string, string, number, number, number, number][] = [
  ['BTC', 'Bitcoin', '#F7931A', 0.5284, 94218.4, 0.0142, 31240.5],
  ['ETH', 'Ethereum', '#627EEA', 5.214, 3312.58, -0.0086, 18904.2],
  ['SOL', 'Solana', '#8A5CF0', 61.8, 187.42, 0.0318, 7416],
  ['XAUT', 'Tether Gold', '#B8892B', 2.15, 4214.3, 0.0027, 5912.5],
  ['NVDA', 'NVIDIA Corporation', '#5E9400', 48, 186.24, 0.0094, 5280],
];
const TOTAL = 151843.66;

export const samples: Sample[] = ROWS.map(([id, name, color, units, price, day, cost]) => ({ id, name, color, units, price, day, cost }));

const value = ({ units, price }: Sample): number => units * price;
const dayAbs = (row: Sample): number => value(row) - value(row) / (1 + row.day);
const gain = (row: Sample): number => value(row) - row.cost;
const plus = (sum: number): string => (sum > 0 ? '+' : '') + util.money(sum, 'USD');
const share = (row: Sample): string => util.pct(value(row) / TOTAL, 1, false);

export function pill(change: number): Markup {
  const sign = util.signClass(change);
  return html`<span class="pill num ${sign}">${sign !== 'flat' && icon(sign === 'pos' ? 'chevU' : 'chevD')}${util.pct(change)}</span>`;
}

export function assetRow(row: Sample, badge?: Markup): Markup {
  return html`<button class="row as" style="--share:${(value(row) / TOTAL) * 100}">${coin({ id: row.id, ticker: row.id, color: row.color })}
    <span><span class="row-t"><span class="ell">${row.id}</span>${badge}</span>
      <span class="row-s ell">${util.fmtQtyShort(row.units)} × ${util.money(row.price, 'USD')}</span></span>
    <span class="row-r"><b data-fit="11">${util.money(value(row), 'USD')}</b><small>${share(row)}</small> ${pill(row.day)}</span></button>`;
}

function tableRow(row: Sample): Markup {
  const day = util.signClass(row.day);
  const since = util.signClass(gain(row));
  return html`<tr tabindex="0" style="--share:${(value(row) / TOTAL) * 100}">
    <td><span class="as-n">${coin({ id: row.id, ticker: row.id, color: row.color }, 'sm')}<span><b class="ell">${row.id}</b><small class="ell">${row.name}</small></span></span></td>
    <td class="q">${util.fmtQtyShort(row.units)}</td><td class="v">${util.money(value(row), 'USD')}</td><td>${util.money(row.price, 'USD')}</td>
    <td class="${day}">${plus(dayAbs(row))}</td><td class="${day}">${util.pct(row.day)}</td>
    <td class="${since}">${plus(gain(row))}</td><td class="${since}">${util.pct(gain(row) / row.cost)}</td><td class="s">${share(row)}</td></tr>`;
}

export function assetTable(): Markup {
  const sum = (part: (row: Sample) => number): number => util.sum(samples.map(part));
  return html`<table class="tbl as-tbl">
    <thead>
      <tr><th rowspan="2"><button>Актив</button></th><th rowspan="2">Кол-во</th><th rowspan="2" class="sorted"><button>Стоимость ↓</button></th>
        <th rowspan="2"><button>Курс</button></th><th colspan="2" class="grp"><span>Изм. за день</span></th>
        <th colspan="2" class="grp"><span>С покупки</span></th><th rowspan="2"><button>Доля</button></th></tr>
      <tr><th><button>$</button></th><th><button>%</button></th><th><button>$</button></th><th><button>%</button></th></tr>
    </thead>
    <tbody>${samples.map(tableRow)}</tbody>
    <tfoot><tr><td>Итог</td><td></td><td>${util.money(sum(value), 'USD')}</td><td></td><td class="pos">${plus(sum(dayAbs))}</td><td class="pos">+0,64%</td>
      <td class="pos">${plus(sum(gain))}</td><td class="pos">+27,92%</td><td>100%</td></tr></tfoot>
  </table>`;
}
