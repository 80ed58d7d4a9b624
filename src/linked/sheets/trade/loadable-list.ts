import { renderTextWithSpinner, renderWarningBox } from '../../../account/sheets/form-parts';
import { getErrorMessage } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';

/**
 * A list that is loaded from the exchange, with its loading, error and empty states. Only the latest request counts.
 */
export class LoadableList<Item> {
  items: readonly Item[] = [];
  private state: 'asked' | 'told' | { failure: string } = 'asked';
  private requestNumber = 0;

  constructor(
    private readonly fetchItems: () => Promise<Item[]>,
    private readonly draw: () => void,
  ) {}

  /** With `showsLoading`, a loading indicator replaces the old rows during the request. */
  async load(showsLoading = false): Promise<void> {
    const requestNumber = ++this.requestNumber;
    if (showsLoading) {
      this.state = 'asked';
      this.draw();
    }
    const answer = await this.fetchItems().catch((error: unknown) => ({ failure: getErrorMessage(error) }));
    if (requestNumber !== this.requestNumber) return;
    [this.items, this.state] = Array.isArray(answer) ? [answer, 'told'] : [[], answer];
    this.draw();
  }

  render(emptyText: string, renderItem: (item: Item, place: number) => Markup): Markup {
    if (this.state === 'asked') return renderTextWithSpinner(T('Загрузка…'));
    if (this.state !== 'told') return renderWarningBox(this.state.failure);
    return this.items.length > 0
      ? html`<ul class="api-list">${this.items.map(renderItem)}</ul>`
      : html`<p class="au-wait">${emptyText}</p>`;
  }
}
