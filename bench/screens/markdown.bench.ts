/**
 * The time of the app's Markdown renderer on a long article, compared with the package markdown-it. Also checks that
 * lines which could make a renderer slow don't take quadratic time.
 */
import MarkdownIt from 'markdown-it';
import { renderMarkdown } from '../../src/community/markdown/render-markdown';
import { getLastMedian, measure } from '../measure';

const SECTION = `## Как читать доходность

Доходность портфеля считается **по закрытиям дней**, а пополнения и выводы в неё *не входят*. Так два месяца с разными
взносами можно сравнить между собой. Подробности есть в [справке](https://help.example/returns?from=library&part=2).

- Покупка меняет состав, но не стоимость
- Комиссия идёт в \`убыток\` дня
- Курс берётся с https://rates.example/daily/official.

> Считайте результат за год, а не за день.

![График за год](https://pictures.example/year.jpg)

`;
const ARTICLE = SECTION.repeat(100);

const known = new MarkdownIt({ breaks: true, linkify: true });
await measure('markdown-it renders an article of 100 sections', () => known.render(ARTICLE));
await measure('the library renders it', () => renderMarkdown(ARTICLE), { limitHere: getLastMedian() });

// The long line has as much text as the hundred short lines together. If the time were quadratic in a line's length,
// the long line would take a hundred times as long. With linear time it still takes up to four times as long, because
// it doesn't fit into the processor's caches.
for (const piece of ['[', '![a](x', '[a](http://x', '*a _b ']) {
  // The complete link at the end prevents the library from skipping the line as one without links.
  const line = (count: number): string => `${piece.repeat(count)} [a](http://x)`;
  const [short, long] = [line(1000), line(100_000)];
  await measure(`a hundred lines of 1,000 "${piece}"`, () => Array.from({ length: 100 }, () => renderMarkdown(short)));
  await measure(`one line of 100,000 "${piece}"`, () => renderMarkdown(long), { limitHere: 10 * getLastMedian() });
}
