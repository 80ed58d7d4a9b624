/** What the view kit has for quotes and explanations. */
import { helpBtn, helpSheet } from '../kit/help-sheet';
import { officialRateSheet } from './official-rate-sheet';
import { drawSparks, quotesHtml } from './quote-rows';
import { quoteSheet } from './quote-sheet';

export const quoteKit = { quotesHtml, drawSparks, helpBtn, helpSheet, quoteSheet, cbrSheet: officialRateSheet };
