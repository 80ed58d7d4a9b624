/** Form fields used by the sheets for keys and for wallet addresses. */
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';

interface TextField {
  name: string;
  label: string;
  hint?: string | false;
  placeholder?: string;
  masked?: boolean;
}

export function renderTextField({ name, label, hint, placeholder, masked }: TextField, below?: MarkupPart): Markup {
  return html`<label class="field"><span class="field-l">${label}${hint && html`<small class="hint">${hint}</small>`}</span>
    <span class="in"><input data-f="${name}" type="${masked ? 'password' : 'text'}" placeholder="${placeholder}" autocomplete="off" autocapitalize="none" autocorrect="off" spellcheck="false"></span>${below}</label>`;
}

/**
 * The result of checking a field's input, shown below the field, such as "Looks like a Binance key". It takes no space
 * while it is empty.
 */
export function renderInputCheckResult(text = '', isValid = false): Markup {
  return html`<span class="api-verdict ${isValid ? 'pos' : 'neg'}" role="status">${text}</span>`;
}

export function renderChoiceField(label: string, chips: Markup): Markup {
  return html`<div class="field api-choice"><span class="field-l">${label}</span>${chips}</div>`;
}
