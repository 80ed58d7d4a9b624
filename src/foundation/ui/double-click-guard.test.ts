// @vitest-environment happy-dom
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { installDoubleClickGuard } from './double-click-guard';
import { openSheet, type Sheet } from './sheets/sheets';

/** Returns the button at a vertical position. In these tests the buttons form one column, and each is 40 px high. */
const under = (_: number, y: number): Element | null => document.querySelectorAll('button')[Math.floor(y / 40)] ?? null;
let now = 0;

function click(y: number, after: number, detail = 1, on = under(0, y)): void {
  now += after;
  const event = new MouseEvent('click', { bubbles: true, clientY: y, detail });
  Object.defineProperty(event, 'timeStamp', { value: now });
  (on ?? document.body).dispatchEvent(event);
}

beforeAll(() => {
  installDoubleClickGuard();
  document.elementFromPoint = under;
});

const STEP = '<button data-step="next"></button>';
const BACK = '<button data-step="back"></button>';
const BUY = '<button data-buy="SOL"></button>';
const leaf = (page: number): string => `<button data-page="${page}"></button>`;
const cross = (tab: string): string => `<li><button data-close="${tab}" data-more-presses></button></li>`;
const row = (place: number): string => `<li><button data-delete="${place}"></button></li>`;

interface Case {
  page?: string;
  /**
   * The HTML of the page after the first click (`next`), and of a sheet that the first click opens over the page
   * (`over`).
   */
  next?: string;
  over?: string;
  /**
   * The vertical position of the second click in pixels (`at`), and its delay after the first one in milliseconds
   * (`after`).
   */
  at?: number;
  after?: number;
  detail?: number;
  taken: boolean;
}

test.each<[what: string, of: Case]>([
  ['the same button', { taken: true }],
  ['the same button, drawn anew', { next: STEP.replace('>', ' class="on">'), taken: true }],
  ['the same button, after another one on its page was removed', { page: STEP + BACK, next: STEP, taken: true }],
  ['an arrow that leads on by now', { page: leaf(1) + leaf(2), next: leaf(2), taken: true }],
  ['its neighbour', { page: STEP + BUY, at: 45, taken: true }],
  ['another one in its place', { next: BUY, taken: false }],
  ['another one in its place, with a key', { next: BUY, detail: 0, taken: true }],
  ['another one in its place, half a second later', { next: BUY, after: 500, taken: true }],
  ['something far away', { next: BUY + BUY, at: 60, taken: true }],
  ['a similar button in a sheet that has opened', { over: STEP, taken: false }],
  ['the close button of the next tab', { page: cross('a') + cross('b'), next: cross('b'), taken: true }],
  ['the next row of a list', { page: row(0) + row(1), next: row(0), taken: false }],
])(
  'whether a quick second click counts: on %s',
  (_, { page = STEP, next = page, over = '', at = 20, after = 250, detail, taken }) => {
    const app = document.createElement('main');
    const sheet = document.createElement('section');
    document.body.replaceChildren(sheet, app);
    app.innerHTML = page;
    click(20, 10_000);
    if (next !== page) app.innerHTML = next;
    sheet.innerHTML = over;

    const answer = vi.fn<() => void>();
    document.body.addEventListener('click', answer);
    onTestFinished(() => document.body.removeEventListener('click', answer));
    click(at, after, detail);
    expect(answer).toHaveBeenCalledTimes(taken ? 1 : 0);
  },
);

test('quick clicks in a row are ignored on a new button until it has been there for a while', () => {
  document.body.innerHTML = STEP;
  click(20, 10_000);
  document.body.innerHTML = BUY;
  const taken: number[] = [];
  document.querySelector('button')?.addEventListener('click', () => taken.push(now));
  const began = now;
  for (let press = 0; press < 5; press++) click(20, 300);
  expect(taken).toEqual([began + 1500]);
});

function tap({ foot }: Sheet, after: number): void {
  const button = foot.querySelector('button');
  vi.spyOn(document, 'elementFromPoint').mockReturnValue(button);
  click(20, after, 1, button);
}

test('a dialog that opens under the pointer accepts clicks only once it can be read, and then the form below accepts the next one', () => {
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  onTestFinished(() => void vi.restoreAllMocks());
  const taken: string[] = [];
  const ask = (name: string): Sheet => openSheet({ buttons: [{ text: name, onClick: () => taken.push(name) }] });
  const form = ask('form');
  tap(form, 10_000);
  const question = ask('question');
  tap(question, 700);
  expect(taken).toEqual(['form']);
  tap(question, 700);
  question.close();
  tap(form, 600);
  expect(taken).toEqual(['form', 'question', 'form']);
});
