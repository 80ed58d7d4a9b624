/** The icon and the colour of each type of operation. */
import { icon } from '../../../foundation/icons';
import { type Color, GREY } from '../../../foundation/pictures/colors';
import { html, type Markup } from '../../../foundation/text/markup';
import { getActiveSkin } from '../../appearance/skins';
import type { JournalRecordType } from './journal';

/**
 * Creates a lookup table without a prototype, so that an unknown record type gives undefined even if it is called
 * "constructor".
 */
function table<Value>(
  entries: Readonly<Record<JournalRecordType, Value> & { 'new-asset'?: Value }>,
): Readonly<Record<string, Value | undefined>> {
  return Object.assign(Object.create(null) as Record<string, Value>, entries);
}

const NOTE = { icon: 'note', color: GREY };

/**
 * The icon and the colour of each record in the journal. "stake-end" and "stake-change" are records of stakes, all
 * others are types of operations.
 */
export const OPERATION_STYLES = table<{ icon: string; color: Color }>({
  buy: { icon: 'plus', color: '#2F80FF' },
  sell: { icon: 'minus', color: '#FF4D5E' },
  deposit: { icon: 'download', color: '#22C97A' },
  withdraw: { icon: 'upload', color: '#FFB547' },
  transfer: { icon: 'swap', color: '#7B61FF' },
  realloc: { icon: 'layers', color: '#00C2FF' },
  income: { icon: 'coins', color: '#00B3A6' },
  loss: { icon: 'trendDown', color: '#FF4D5E' },
  valuation: { icon: 'edit', color: '#A66CFF' },
  compose: { icon: 'layers', color: '#A66CFF' },
  adjust: { icon: 'tag', color: '#8FA1C4' },
  note: NOTE,
  'stake-end': { icon: 'lock', color: '#22C97A' },
  'stake-change': { icon: 'edit', color: '#00B3A6' },
});

/** The colour of each record type in the autumn theme. "new-asset" is the button that adds an asset. */
export const AUTUMN_OPERATION_COLORS = table<Color>({
  buy: '#FF8A3D',
  sell: '#EC4D63',
  deposit: '#A5C969',
  withdraw: '#E8C35A',
  transfer: '#C08AD8',
  realloc: '#6FB3A8',
  income: '#F2B53F',
  loss: '#EC4D63',
  valuation: '#C9A27A',
  compose: '#C9A27A',
  adjust: '#A69A90',
  note: '#A69A90',
  'stake-end': '#A5C969',
  'stake-change': '#F2B53F',
  'new-asset': '#FF8A3D',
});

/** The colour of an operation type in the current theme. An unknown type has the colour of notes. */
export function getOperationColor(type: string): Color {
  const autumn = getActiveSkin().id === 'autumn' ? AUTUMN_OPERATION_COLORS[type] : undefined;
  return autumn ?? OPERATION_STYLES[type]?.color ?? (type === 'new-asset' ? '#2F80FF' : NOTE.color);
}

/**
 * The icon of an operation type, in the type's colour. The style sheet derives the icon's background from this colour.
 */
export function renderOperationIcon(type: string): Markup {
  return html`<span class="op-ic" style="--c:${getOperationColor(type)}">${icon(OPERATION_STYLES[type]?.icon ?? NOTE.icon)}</span>`;
}
