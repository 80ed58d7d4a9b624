import { expect, it } from 'vitest';
import { MINUTE } from '../../../foundation/time/durations';
import { renderDatasetStatusFooter } from './source-footer';

const failedAfter = (minutes: number) => ({ at: 1, data: {}, okAt: Date.now() - minutes * MINUTE, failAt: Date.now() });

it('a failing data source causes a warning after an hour, and that of the market capitalisation at once', () => {
  expect(renderDatasetStatusFooter(failedAfter(59), 'fng', false)).toBe(false);
  expect(String(renderDatasetStatusFooter(failedAfter(61), 'fng', false))).toContain('Данные не обновлялись с');
  expect(String(renderDatasetStatusFooter(failedAfter(1), 'mcap', false))).toContain('Источник не отвечает с');
});

it('a data source is linked only if it has a web address', () => {
  const data = {
    source: { name: 'A', url: 'https://a.example/' },
    histSource: { name: 'B', url: 'file:///etc/passwd' },
  };
  const line = String(renderDatasetStatusFooter({ at: 1, data }, 'mcap', false));
  expect(line.match(/href="[^"]*"/g)).toEqual(['href="https://a.example/"']);
  expect(line).not.toContain('file:');
});
