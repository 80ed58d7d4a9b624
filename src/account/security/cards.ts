/**
 * The markup that all cards of the security page share, and a class that loads the account's data for them from the
 * server.
 */
import { app } from '../../app/app';
import { renderSettingContentRow, renderSettingCard } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { emit, on } from '../../foundation/bus';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { getServerErrorText } from '../client/error-text';
import type { ServerError } from '../server-error';
import { renderTextWithSpinner, renderWarningBox } from '../sheets/form-parts';
import { $ } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

export interface SecurityCard {
  key: string;
  title: string;
  rows(): MarkupPart;
}

/** Loads the data that one or more cards of the security page show, and redraws these cards when the data change. */
export class SecurityCardDataLoader<Data> {
  data: Data | null = null;
  error = '';
  /** The latest request while it is running, otherwise null. Responses to earlier requests are ignored. */
  private pendingRequest: Promise<Data> | null = null;

  /** `unsupportedText` is the error message for a server that is too old to know this request. */
  constructor(
    private readonly fetchData: () => Promise<Data>,
    private readonly cards: readonly SecurityCard[],
    private readonly unsupportedText?: string,
  ) {
    on('server:account', () => Object.assign(this, { data: null, error: '', pendingRequest: null }));
  }

  loadIfMissing(): void {
    if (!this.data && !this.pendingRequest) void this.load();
  }

  /** Loads the data again, unless a request is already running. */
  refresh(): void {
    if (!this.pendingRequest) void this.load(this.data !== null);
  }

  /** Loads the data. The cards show the old data until the response arrives. A silent request reports no errors. */
  async load(isSilent = false): Promise<void> {
    if (!isSilent) this.error = '';
    const request = (this.pendingRequest = this.fetchData());
    const outcome = await request.then(
      (data) => ({ data, error: '' }),
      (error: ServerError) => (isSilent ? {} : { error: this.describeError(error) }),
    );
    if (this.pendingRequest !== request) return;
    Object.assign(this, outcome, { pendingRequest: null });
    this.redraw();
  }

  update(changed: Partial<Data>): void {
    this.data &&= { ...this.data, ...changed };
    this.redraw();
  }

  private redraw(): void {
    this.cards.forEach(redrawSecurityCard);
    emit('server:security');
  }

  /** Returns the content of a card that has no data yet: the error message, or a note that the data are loading. */
  placeholderMarkup(): Markup {
    return renderSettingContentRow(this.error ? renderWarningBox(this.error) : renderTextWithSpinner(T('Загрузка…')));
  }

  private describeError(error: ServerError): string {
    return this.unsupportedText && error.status === 404 && !error.code
      ? T(this.unsupportedText)
      : getServerErrorText(error);
  }
}

export function renderSecurityCard({ key, title, rows }: SecurityCard): Markup {
  return renderSettingCard({ key, title: T(title) }, html`<div data-seccard="${key}">${rows()}</div>`);
}

export function redrawSecurityCard({ key, rows }: SecurityCard): void {
  reconcileHtml($(`[data-seccard="${key}"]`), html`${rows()}`);
}

export function redrawSecurityPage(): void {
  if (app.view === 'set-security') app.rerender();
}

export function renderTitleWithBadge(title: string, badge: string | false | undefined): Markup {
  return html`${title}${badge && html` <span class="badge sec-on">${badge}</span>`}`;
}

/**
 * Returns a button with an icon. `clickAttribute` is the data attribute that names its action, for example
 * html`data-tgon`.
 */
export function renderButtonWithIcon(clickAttribute: Markup, iconName: string, text: string, cls = ''): Markup {
  return html`<button type="button" class="btn ${cls}" ${clickAttribute}>${icon(iconName)}<span class="btn-t">${text}</span></button>`;
}

export function renderButtonRow(...buttons: readonly Markup[]): Markup {
  return html`<div class="sec-buttons">${buttons}</div>`;
}

export function joinTextsWithDots(...parts: readonly (string | false | undefined)[]): string {
  return parts.filter(Boolean).join(' · ');
}
