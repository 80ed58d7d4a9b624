/** The part of the view kit that shows quotes. */
import { openOfficialDollarRateHistory } from './official-rate-sheet';
import { drawSparks, quotesHtml } from './quote-rows';
import { quoteSheet } from './quote-sheet';
import './quotes.css';

export const quoteKit = { quotesHtml, drawSparks, quoteSheet, cbrSheet: openOfficialDollarRateHistory };
