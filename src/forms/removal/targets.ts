/** The categories that can take over what another one gives up. */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';

function otherCategories(than: string): string[] {
  return (engine.get()?.categories ?? []).map(({ name }) => name).filter((name) => name !== than);
}

/** The asset's own category, when that is another one and exists. */
export function findOtherHomeCategory(id: string, cat: string): string | undefined {
  return otherCategories(cat).find((name) => name === engine.asset(id)?.cat);
}

/** The fund, else the first; none when there is no other category. */
export function getDefaultTargetCategory(cat: string): string | undefined {
  const others = otherCategories(cat);
  return others.find((name) => name === engine.fundName()) ?? others[0];
}

export function renderTargetField(label: string, cat: string, chosen: string): Markup {
  const options = otherCategories(cat).map(
    (name) => html`<option value="${name}" ${name === chosen && html`selected`}>${T(name)}</option>`,
  );
  return html`<label class="field"><span class="field-l">${label}</span><span class="in"><select>${options}</select>${icon('chevD')}</span></label>`;
}

export function readTargetCategory(root: HTMLElement, usual: string): string {
  return root.querySelector('select')?.value ?? usual;
}
