/** The table of the funds. */
import { T } from '../../foundation/i18n';
import { html, type Markup, type Part } from '../../foundation/text/markup';
import { reportedDays } from '../../market/documents/etf-flows';
import { type Fund, type FundPeriod, fundsIn } from '../../market/documents/etf-funds';
import { fM } from '../../market/documents/texts';
import type { EtfFlows } from '../../market/documents/types';
import { absent, card, choices, signed } from './kit/pieces';
import { type Column, nextSort, type Sort, sorted, table } from './kit/table';
import { choice } from './kit/visit';
import { fmtDate } from '../../foundation/time/date-text';
import { pct, num } from '../../foundation/text/numbers';
import { signClass } from '../../foundation/helpers';

const NO_COLOUR = '#3A4A6B';
const ISSUERS = new Map<string, readonly [name: string, colour: string]>([
  ['IBIT', ['BlackRock', '#000000']],
  ['FBTC', ['Fidelity', '#368727']],
  ['BITB', ['Bitwise', '#E84A2B']],
  ['ARKB', ['Ark · 21Shares', '#0A6EBD']],
  ['BTCO', ['Invesco Galaxy', '#7A2E8C']],
  ['EZBC', ['Franklin', '#1F3B6E']],
  ['BRRR', ['CoinShares', '#2E3A59']],
  ['HODL', ['VanEck', '#1B6F5C']],
  ['BTCW', ['WisdomTree', '#5B6770']],
  ['GBTC', ['Grayscale', '#2B2C6C']],
  ['BTC', ['Grayscale Mini', '#2B2C6C']],
  ['DEFI', ['Hashdex', '#6B4BD6']],
  ['MSBT', ['Morgan Stanley', NO_COLOUR]],
]);
const FLOW_HEADS = { D: 'За день', W: 'За 7 дней', M: 'За 30 дней', A: 'За всё время' };
/** The row of all funds that aren't named. */
const OTHERS: Fund = { name: '', flow: null, aum: null, btc: null, estimated: false, share: null };

/** The largest flows first, whichever way they go. */
export const BY_SIZE: Sort = { k: 'flow', dir: -1 };

export const period = choice<FundPeriod>(
  'mkEtfFp',
  [
    ['D', 'Последний день'],
    ['W', '7 дней'],
    ['M', '30 дней'],
    ['A', 'Всё время'],
  ],
  'M',
);

function named({ name }: Fund): Part {
  if (!name) return html`<span class="sub">${T('Остальные фонды')}</span>`;
  const [issuer, colour] = ISSUERS.get(name) ?? ['', NO_COLOUR];
  return html`<span class="as-n"><span class="fund-badge" aria-hidden="true" style="--c:${colour}">${name.slice(0, 4)}</span><span><b>${name}</b><small>${issuer}</small></span></span>`;
}

function flowCell(flow: number | null, scale: number): Markup {
  if (flow === null) return html`<span class="hint">—</span>`;
  const width = ((Math.abs(flow) / scale) * 50).toFixed(1);
  return html`<span class="fund-flow"><span class="${signClass(flow)}"><i style="width:${width}%"></i></span>${signed(fM(flow))}</span>`;
}

const bitcoins = ({ btc, estimated }: Fund): string => `${btc && estimated ? '≈ ' : ''}${num(btc, 0)}`;

function holding(key: 'aum' | 'btc' | 'share', head: string, text: (fund: Fund) => string): Column<Fund> {
  return { key, head, cell: (fund) => fund.name && text(fund), value: (fund) => fund[key] };
}

function columns(scale = 1, bySize = false): Column<Fund>[] {
  return [
    { key: 'r', head: '', cell: ({ name }, place) => name && place },
    { key: 'n', head: T('Фонд'), cell: named, value: ({ name }) => name, rising: true },
    {
      key: 'flow',
      head: T(FLOW_HEADS[period.now()]),
      cell: ({ flow }) => flowCell(flow, scale),
      value: ({ flow }) => (bySize ? flow && Math.abs(flow) : flow),
    },
    holding('aum', T('Активы'), ({ aum }) => fM(aum, false)),
    holding('btc', 'BTC', bitcoins),
    holding('share', T('Доля'), ({ share }) => pct(share, 1, false)),
  ];
}

/** The flows go round: by size, inflows first, outflows first. */
export function nextFundSort(before: Sort, key: string): Sort {
  if (key === 'flow' && before.k === key && before.dir === 1) return BY_SIZE;
  return nextSort(columns(), before === BY_SIZE ? null : before, key);
}

export function fundsCard(data: EtfFlows, sort: Sort, price: number | null): Markup {
  const { funds, others, lateStart } = fundsIn(data, period.now(), price);
  const rest = others !== null && funds.some(({ flow }) => flow !== null) ? [{ ...OTHERS, flow: others }] : [];
  const scale = Math.max(1e-4, ...[...funds, ...rest].map(({ flow }) => Math.abs(flow ?? 0)));
  const bySize = sort === BY_SIZE;
  const all = columns(scale, bySize);
  const lastDay = period.now() === 'D' && reportedDays(data).at(-1)?.[0];
  const note = lastDay
    ? T('За {d}', { d: fmtDate(lastDay) })
    : lateStart && T('Разбивка по фондам — с {d}', { d: fmtDate(lateStart) });
  const rows = table([...sorted(funds, all, sort), ...rest], all, { cls: 'fund-tbl', sort, mark: bySize && '|↓|' });
  const content = funds.length > 0 ? rows : absent(T('Нет данных'), 'bank');
  return card(T('По фондам'), choices(period, 'period'), [content, note && html`<p class="hint mk-under">${note}</p>`]);
}
