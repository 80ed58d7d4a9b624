/** The page about bitcoin mining: the difficulty, its next adjustment and the next halving. */
import { vc } from '../../app/vc';
import { translateWithMarkup, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { MINUTE, SECOND } from '../../foundation/time/durations';
import { ADJUSTMENT_BLOCKS, type Halving, mkDiffRows, mkHalving } from '../../market/documents/difficulty';
import { countdown, fHash, fT, isKnownNumber, left, when } from '../../market/documents/texts';
import type { DifficultyAdjustment, NetworkDifficulty } from '../../market/documents/types';
import { bellBtn, mkAlerts } from './alert-form';
import { block, renderDifficultyCharts, range } from './difficulty-history';
import { card, cells, hero, progress, signed } from './kit/pieces';
import { SourcePage } from './kit/source-page';
import { registerMarketPage } from './kit/page-session';
import { fmtDate } from '../../foundation/time/date-text';
import { num, pct } from '../../foundation/text/numbers';
import { isoAt } from '../../foundation/time/clock';
import { renderDotSeparatedList } from '../../foundation/ui/dot-separated';

const dueIn = (expectedAt: number | null | undefined): MarkupPart =>
  expectedAt && T('через {t}', { t: left(expectedAt - Date.now()) });

function today(
  { current = {}, next }: NetworkDifficulty,
  lastAdjustment: DifficultyAdjustment | undefined,
  halving: Halving | null,
): Markup {
  const { difficulty, since, height, hashrate } = current;
  const note = renderDotSeparatedList([num(difficulty, 0), since && T('с {d}', { d: fmtDate(since) }), block(height)]);
  const [days, time] = halving ? countdown(halving.eta - Date.now()) : ['—'];
  const figures = cells([
    [T('Хешрейт сети'), fHash(hashrate)],
    [T('Прошлый пересчёт'), signed(pct(lastAdjustment?.change)), fmtDate(lastAdjustment?.d, 'short')],
    [T('Прогноз пересчёта'), signed(pct(next?.change)), dueIn(next?.eta)],
    [T('До халвинга'), days, time],
  ]);
  return hero(T('Текущая сложность'), [bellBtn('mkDiff'), vc.helpBtn('mkdiff')], fT(difficulty), note, figures);
}

const fact = (label: string, figure: MarkupPart): Markup =>
  html`<p class="mk-fact"><span>${label}</span><b class="num" data-fit="10">${figure}</b></p>`;

const way = (share: number, remainingText: string, note: MarkupPart): Markup =>
  html`${progress(share)}<p class="mk-fact hint"><span>${remainingText}</span>${note}</p>`;

const dated = (line: MarkupPart): Markup => html`<p class="mk-dated">${icon('calendar')}<span>${line}</span></p>`;

function forecast({
  difficulty,
  change,
  blocks,
  height,
  eta: expectedAt,
}: NonNullable<NetworkDifficulty['next']>): Markup {
  const n = num(blocks, 0);
  return card(T('Прогноз пересчёта'), null, [
    fact(T('Следующая сложность'), [fT(difficulty), isKnownNumber(change) && vc.pctPill(change)]),
    isKnownNumber(blocks) &&
      way(1 - blocks / ADJUSTMENT_BLOCKS, T('Осталось блоков: {n} из 2016', { n }), block(height)),
    expectedAt &&
      dated(
        renderDotSeparatedList([
          translateWithMarkup('Пересчёт ≈ {t}', { t: html`<b>${when(expectedAt)}</b>` }),
          dueIn(expectedAt),
        ]),
      ),
  ]);
}

function halvingCard({ at, eta: expectedAt, reward, progress: share, left: blocks }: Halving): Markup {
  const rewards = `${num(reward, 4, { trim: true })} → ${num(reward / 2, 5, { trim: true })} BTC`;
  const passed = T('пройдено {p}', { p: pct(share, 1, false) });
  return card(T('Халвинг'), html`<span class="hint">${block(at)}</span>`, [
    fact(T('До халвинга'), countdown(expectedAt - Date.now()).join(' ')),
    fact(T('Награда за блок'), rewards),
    way(share, T('Осталось блоков: {n}', { n: num(blocks, 0) }), passed),
    dated(translateWithMarkup('Халвинг ≈ {t}', { t: html`<b>${fmtDate(isoAt(expectedAt))}</b>` })),
  ]);
}

function aboutHalving({ prev, avg }: Halving): string {
  const past = prev && T('Прошлый халвинг — {d}, блок {h}.', { d: fmtDate(prev.d), h: num(prev.h, 0) });
  const rule = T(
    'Каждые 210 000 блоков награда за блок уменьшается вдвое. Дата следующего считается по средней скорости блоков ({m} мин) и уточняется каждые 10 минут.',
    { m: num(avg / MINUTE, 1) },
  );
  return past ? `${past} ${rule}` : rule;
}

function diffHelp(data: NetworkDifficulty = {}): void {
  const halving = mkHalving(data);
  const rows = mkDiffRows(data.history);
  const d = fmtDate(rows[0]?.d);
  const paragraphs: [lead: string, text: string][] = [
    [
      T('Сложность.'),
      T(
        'Насколько трудно найти блок биткоина. Сеть пересчитывает её каждые 2016 блоков (примерно раз в две недели), чтобы блок находился в среднем за 10 минут: майнеров больше — сложность растёт, меньше — падает.',
      ),
    ],
    [T('Хешрейт.'), T('Суммарная вычислительная мощность майнеров сети (EH/s — миллион триллионов хешей в секунду).')],
    [T('Прогноз пересчёта.'), T('Считается по скорости блоков с прошлого пересчёта и уточняется с каждым блоком.')],
  ];
  if (halving) paragraphs.push([T('Халвинг.'), aboutHalving(halving)]);
  if (d) paragraphs.push([T('История.'), T('История с {d}: {n} пересчётов.', { d, n: rows.length })]);
  vc.helpSheet(T('Сложность сети Bitcoin'), paragraphs);
}

registerMarketPage('mk-difficulty', (session) => {
  let showsAll = false;
  const page = new SourcePage(session, 'difficulty', (data, renderChart) => {
    const rows = mkDiffRows(data.history);
    const halving = mkHalving(data);
    const forecastCards = [data.next && forecast(data.next), halving && halvingCard(halving)];
    return html`<div class="win">${today(data, rows.at(-1), halving)}</div><div class="win mk-pair">${forecastCards}</div>${renderDifficultyCharts(data, rows, showsAll, renderChart)}`;
  });
  page.onPress({
    help: () => diffHelp(page.data),
    mkbell: () => mkAlerts.form('mkDiff', () => page.paint()),
    fold: () => (showsAll = !showsAll),
    range: range.choose,
  });
  session.every(SECOND, () => document.hidden || page.paint());
});
