/** The controls of a replay. They are below the chart, because over it they would cover the lowest prices. */
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';
import { renderSvgIcon, ICON_REPLAY } from '../../charts/widgets/chart-controls';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { getFormattedNumberSign, formatQuantity, formatNumber } from '../../foundation/text/numbers';
import { type ReplaySession, REPLAY_SPEEDS } from './replay-session';
import './replay.css';
import { $, setHtml, setText, createElementFromMarkup, vibrate } from '../../foundation/ui/elements';
import { openDropdownMenu } from '../../foundation/ui/menus/menus';
import { getSignClass } from '../../foundation/helpers';
import { formatMoney } from '../../foundation/text/money';

/** The icons of the replay's buttons, as SVG markup. */
export const REPLAY_ICONS = {
  play: renderSvgIcon('', 'M8 5.5v13l10.5-6.5z'),
  pause: renderSvgIcon('', 'M7.5 6h2.5v12H7.5zM14 6h2.5v12H14z'),
  step: renderSvgIcon('M18 6v12', 'M6.5 6.5v11l8-5.5z'),
  pick: renderSvgIcon('M12 4v16M7.5 9l-3 3 3 3M16.5 9l3 3-3 3'),
  random: renderSvgIcon(
    'M7 4h10a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3H7a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3zM9 8.6v.8M15 8.6v.8M9 14.6v.8M15 14.6v.8',
  ),
};

const formatSeconds = (msPerBar: number): string =>
  T('{n} с', { n: formatNumber(msPerBar / 1000, msPerBar < 1000 ? 1 : 0) });

export function openReplaySpeedMenu(button: HTMLElement, msPerBar: number, onPick: (msPerBar: number) => void): void {
  vibrate();
  const items = REPLAY_SPEEDS.map(
    (speedChoice) => [String(speedChoice), T('{t} на бар', { t: formatSeconds(speedChoice) })] as const,
  );
  openDropdownMenu(button, items, String(msPerBar), (value) => onPick(Number(value)));
}

function renderButton(action: string, tooltip: string, buttonIcon: MarkupPart, label?: string): Markup {
  const words = label && html`<span class="${buttonIcon && 'rp-word'}">${label}</span>`;
  return html`<button type="button" data-rp="${action}" title="${tooltip}" aria-label="${tooltip}">${buttonIcon}${words}</button>`;
}

function renderControls(): Markup {
  const playback = [
    renderButton('play', `${T('Воспроизвести / пауза')} (Shift+↓)`, null),
    renderButton('step', `${T('Вперёд на бар')} (Shift+→)`, REPLAY_ICONS.step),
    html`<button type="button" data-rpspeed title="${T('Скорость: бар за…')}" aria-haspopup="listbox" aria-expanded="false"><span class="num"></span>${icon('chevD')}</button>`,
    html`<i class="rp-rule"></i>`,
    renderButton('flat', T('Закрыть позицию'), null, T('Закрыть')),
    html`<output class="rp-result num"></output>`,
  ];
  const parts = [
    html`<span class="rp-tag">${ICON_REPLAY}<b class="rp-word">${T('Симулятор торговли')}</b></span>`,
    html`<span class="rp-hint">${T('Кликните по бару, с которого начнётся симуляция')}</span>`,
    html`<span class="rp-own">${renderButton('pick', T('Выбрать бар'), REPLAY_ICONS.pick, T('Выбрать бар'))}</span>`,
    renderButton('rand', T('Случайный бар'), REPLAY_ICONS.random),
    html`<span class="rp-own">${playback}</span>`,
    renderButton('exit', T('К реальному времени'), icon('close'), T('К реальному времени')),
  ];
  return html`<div class="rp-place"><div class="rp-bar" role="toolbar" aria-label="${T('Симулятор торговли')}">${parts}</div></div>`;
}

function renderResult(session: ReplaySession, key: string): Markup {
  const { pnl } = session.acct.summary(() => session.price());
  const qty = session.acct.position(key)?.qty;
  const positionText = qty && `${qty > 0 ? T('Лонг') : T('Шорт')} ${formatQuantity(Math.abs(qty))} · `;
  const text = formatMoney(pnl, 'USD', { sign: true });
  return html`${positionText}<b class="${getSignClass(getFormattedNumberSign(text))}">${text}</b>`;
}

export class ReplayControlBar {
  private readonly el = createElementFromMarkup(renderControls());

  constructor(private readonly widget: AssetChart) {
    widget.chart.el.after(this.el);
  }

  draw(session: ReplaySession | null): void {
    const { el, widget } = this;
    el.classList.toggle('picking', widget.chart.picking !== null);
    if (!session) return;
    const play = $('[data-rp="play"]', el);
    if (setHtml(play, session.playing ? REPLAY_ICONS.pause : REPLAY_ICONS.play))
      play?.setAttribute('aria-pressed', String(session.playing));
    setText($('[data-rpspeed] span', el), `${formatSeconds(session.speed)} / ${T('бар')}`);
    setHtml($('.rp-result', el), renderResult(session, widget.paperKey()));
  }

  remove(): void {
    this.el.remove();
  }
}
