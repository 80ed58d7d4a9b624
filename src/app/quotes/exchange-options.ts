import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { ex } from '../../market/ex';

/** The options of an exchange picker. `orNone` adds an empty choice. */
export function renderExchangeOptions(selected?: string | null, orNone = false): Markup {
  const none = orNone && html`<option value="" ${!selected && html`selected`}>${T('Не указана')}</option>`;
  return html`${none}${ex.LIST.map(([id, name]) => html`<option value="${id}" ${id === selected && html`selected`}>${name}</option>`)}`;
}
