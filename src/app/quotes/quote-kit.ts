/** The functions of the module `QZ.vc` that show quotes. */
import { openOfficialDollarRateHistory } from './official-rate-sheet';
import { drawSparks, quotesHtml } from './quote-rows';
import { quoteSheet } from './quote-sheet';
import './quotes.css';

export const quoteKit = { quotesHtml, drawSparks, quoteSheet, cbrSheet: openOfficialDollarRateHistory };
