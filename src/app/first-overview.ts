/** A plain first screen for a build without the screens' own overview. */
import { engine } from '../diary/engine';
import type { LiveView } from '../diary/types';
import { T } from '../foundation/i18n';
import { html } from '../foundation/markup';
import { ui } from '../foundation/ui';
import { util } from '../foundation/util';
import { state } from './state';
import { views } from './views';

function update(live: LiveView): void {
  // The selectors search the whole document, so the markup from `render` has to be in the page
  // before this runs.
  ui.text(ui.$('#kpi-total .num'), util.money(live.usd));
  const line = ui.$('#kpi-total .sum-d b');
  ui.text(line, `${util.money(live.pnl, 'USD', { sign: true })} (${util.pct(live.ret)})`);
  // This replaces the whole class attribute, so the sign class of the previous update doesn't
  // linger.
  if (line) line.className = util.signClass(live.pnl);
}

/** The place behind the page meets it here. */
function horizon(host: HTMLElement): void {
  // Measuring needs the finished layout, which is why `render` calls this last. Adding the scroll
  // offset makes the result independent of scrolling: a bottom edge at 300 with 50 scrolled gives
  // 300 + 50 - 18 = 332px.
  const card = ui.$('#kpi-total', host)?.getBoundingClientRect();
  if (!card) return;
  const root = document.documentElement;
  root.style.setProperty('--horizon', `${Math.round(card.bottom + host.scrollTop - 18)}px`);
  root.style.setProperty('--motif', `${Math.round(innerWidth < 980 ? card.right - 62 : card.right - 10)}px`);
}

// The assignment takes effect only if no overview is registered yet, so a fuller one has to be
// loaded before this module.
views['overview'] ??= {
  render(host) {
    ui.html(host, html`<div id="ov-banner"></div><div class="kpis"><section class="sky" id="kpi-total">
      <p class="kpi-l">${T('Стоимость портфеля')}</p>
      <p class="sum fig" data-fit="18"><span class="num">${util.money(engine.get() && state.live ? state.live.usd : 0)}</span></p>
      <p class="sum-d"><span>${T('Изменение за день')}</span><b></b></p></section></div>`);
    if (state.live) update(state.live);
    horizon(host);
  },
  update,
  destroy() {},
};
