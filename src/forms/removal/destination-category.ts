/** The categories to which holdings of another category can be moved. */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';

function listOtherCategories(excludedCategory: string): string[] {
  return (engine.get()?.categories ?? []).map(({ name }) => name).filter((name) => name !== excludedCategory);
}

/** Returns the category that is assigned to the asset, unless it is `excludedCategory` or no longer exists. */
export function findAssignedCategoryOfAsset(assetId: string, excludedCategory: string): string | undefined {
  return listOtherCategories(excludedCategory).find((name) => name === engine.asset(assetId)?.cat);
}

/**
 * Returns the default category to which holdings are moved: the cash fund, or the first other category if the cash fund
 * is excluded. Undefined if no other category exists.
 */
export function getDefaultDestinationCategory(excludedCategory: string): string | undefined {
  const others = listOtherCategories(excludedCategory);
  return others.find((name) => name === engine.fundName()) ?? others[0];
}

export function renderDestinationCategoryField(
  label: string,
  excludedCategory: string,
  selectedCategory: string,
): Markup {
  const options = listOtherCategories(excludedCategory).map(
    (name) => html`<option value="${name}" ${name === selectedCategory && html`selected`}>${T(name)}</option>`,
  );
  return html`<label class="field"><span class="field-l">${label}</span><span class="in"><select>${options}</select>${icon('chevD')}</span></label>`;
}

export function readDestinationCategory(root: HTMLElement, defaultCategory: string): string {
  return root.querySelector('select')?.value ?? defaultCategory;
}
