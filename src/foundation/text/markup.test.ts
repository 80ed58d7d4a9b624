import { expect, it } from 'vitest';
import { html } from './markup';

it.each([
  'red;position:fixed;inset:0',
  'url(https://outside.example/seen)',
  'u\\72l(//outside.example)',
  'image-set("//outside.example" 1x)',
  '#fff" onclick="x',
])('removes the unsafe value %s from styles and fills, but not from other attributes', (text) => {
  expect(String(html`<i style="width:${1}%;background:${text}" fill="${[text]}"></i>`)).toBe(
    '<i style="width:1%;background:" fill=""></i>',
  );
  expect(String(html`<i style="top:0" title="${text}"></i>`)).toContain(text.replaceAll('"', '&quot;'));
});

it.each(['#2F80FF', 'rgba(1, 2, 3, 0.5)', 'var(--accent)', 'url(#glow-1)', '-.62rem'])(
  'allows %s in a style',
  (value) => {
    expect(String(html`<i style="--c:${value}"></i>`)).toBe(`<i style="--c:${value}"></i>`);
  },
);
