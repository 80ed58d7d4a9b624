/** The functions of the module `QZ.vc` that show quotes. */
import { openOfficialDollarRateHistory } from './official-rate-sheet';
import { drawQuoteSparklines, renderQuoteRows } from './quote-rows';
import { openQuoteChart } from './quote-sheet';
import './quotes.css';

export const quoteKit = {
  quotesHtml: renderQuoteRows,
  drawSparks: drawQuoteSparklines,
  quoteSheet: openQuoteChart,
  cbrSheet: openOfficialDollarRateHistory,
};
