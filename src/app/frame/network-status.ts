/** The network indicator: a small icon in headers and a dot on the logo. */
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { state } from '../state';
import { $, $$ } from '../../foundation/ui/elements';

export type NetworkStatus = 'on' | 'part' | 'off' | 'wait';

function getStatusText(net: NetworkStatus): string {
  switch (net) {
    case 'on':
      return T('Сервер на связи');
    case 'part':
      return T('Интернет есть, сервер не отвечает');
    case 'off':
      return T('Нет подключения к интернету');
    case 'wait':
      return T('Подключение…');
  }
}

/** Whether the app's server answers: null while that isn't known yet, undefined when no server is configured. */
export function isServerConnected(): boolean | null | undefined {
  return QZ.server?.enabled() ? QZ.server.connected() : undefined;
}

/**
 * The state that the network indicator shows. "part" means that the device is online, but the app's server doesn't
 * answer.
 */
export function getNetworkStatus(): NetworkStatus {
  const { online } = state;
  if (!navigator.onLine) return 'off';
  const server = isServerConnected();
  if (server) return 'on';
  if (server === false) return online ? 'part' : 'off';
  if (online === false) return 'off';
  return online && server === undefined ? 'on' : 'wait';
}

function updateIndicator(element: HTMLElement, classes: string, text: string, hasLabel: boolean): void {
  if (element.className !== classes) element.className = classes;
  if (element.title !== text) element.title = text;
  if (hasLabel && element.getAttribute('aria-label') !== text) element.setAttribute('aria-label', text);
}

export function updateNetworkIndicators(): void {
  const net = getNetworkStatus();
  const text = getStatusText(net);
  for (const sign of $$('[data-net]')) updateIndicator(sign, `net-ind net-${net}`, text, true);
  for (const dot of $$('[data-netdot]')) updateIndicator(dot, `brand-dot net-${net}`, text, false);
}

/** The network icon for a header. It shows "connecting" until the next call of `updateNetworkIndicators`. */
export function renderNetworkIndicator(): Markup {
  const text = getStatusText('wait');
  return html`<span class="net-ind net-wait" data-net role="img" aria-label="${text}" title="${text}"><svg viewBox="0 0 24 24" aria-hidden="true"><path class="n3" d="M3 9.5a13 13 0 0 1 18 0"/><path class="n2" d="M6.2 13a8.4 8.4 0 0 1 11.6 0"/><path class="n1" d="M9.3 16.3a4 4 0 0 1 5.4 0"/><circle cx="12" cy="19.3" r="1.3"/><path class="nx" d="M4 4l16 16"/></svg></span>`;
}

/** Updates everything on the page that shows whether the app's server answers. */
export function updateServerIndicators(): void {
  $('#app')?.classList.toggle('srv-on', isServerConnected() === true);
  updateNetworkIndicators();
}

export function watchNetworkStatus(): void {
  addEventListener('online', updateNetworkIndicators);
  addEventListener('offline', updateNetworkIndicators);
  on('server:conn', updateServerIndicators);
}
