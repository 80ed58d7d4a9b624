/** The categories to which holdings of another category can be moved. */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';

function otherCategories(than: string): string[] {
  return (engine.get()?.categories ?? []).map(({ name }) => name).filter((name) => name !== than);
}

/** Returns the asset's own category, if it exists and isn't the given one. */
export function findOtherHomeCategory(id: string, cat: string): string | undefined {
  return otherCategories(cat).find((name) => name === engine.asset(id)?.cat);
}

/** Returns the cash fund or else the first other category; undefined when there is no other one. */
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
