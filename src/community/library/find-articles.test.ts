import { expect, test } from 'vitest';
import { findArticles } from './find-articles';

test.each([
  ['investisiya', ['İnvestisiya nədir?']],
  [' SƏHM ', ['Bazar']],
  ['', ['İnvestisiya nədir?', 'Bazar']],
  ['opsion', []],
])('searching the articles for "%s" finds %j', (typed, titles) => {
  const articles = [
    { title: 'İnvestisiya nədir?', summary: '', tags: [] },
    { title: 'Bazar', summary: 'Qiymətlər', tags: ['səhm'] },
  ];
  expect(findArticles(articles, typed).map(({ title }) => title)).toEqual(titles);
});
