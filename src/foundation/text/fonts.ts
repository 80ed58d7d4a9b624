/** Faces for canvases, and the fetching of a language's letters: a canvas draws with what is there and doesn't wait. */

/** The same as `--face-words` of the tokens; charts ask for it too often to read it from there. */
export const SANS_FONT_STACK = `Inter, "JV Letters", system-ui, sans-serif, "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", "Noto Sans SC Variable"`;

/** A face with all that stands in for it; a language that it lacks letters of gets another one whole. */
export function getFontStack(name: 'prata' | 'gazette' | 'narrow' | 'spray'): string {
  return getComputedStyle(document.documentElement).getPropertyValue(`--face-${name}`).trim() || SANS_FONT_STACK;
}

/**
 * Lays the texts' letters out unseen, so that the browser fetches those parts of the faces that the system can't
 * stand in for. Answers whether any had to be fetched.
 */
export async function loadFontsFor(texts: readonly string[]): Promise<boolean> {
  if (!('fonts' in document)) return false;
  const sample = document.createElement('div');
  sample.style.cssText = `position: fixed; visibility: hidden; overflow: hidden; width: 1px; height: 1px; font-family: ${SANS_FONT_STACK}`;
  sample.textContent = [...new Set(texts.join('').match(/\p{L}/gu))].join(' ');
  document.documentElement.append(sample);
  sample.getBoundingClientRect();
  const fetched = document.fonts.status === 'loading';
  await document.fonts.ready;
  sample.remove();
  return fetched;
}

/** For a system without Chinese letters. Its list of parts alone is 100 KB, so it comes when Chinese is shown or offered. */
export async function loadChineseFont(): Promise<void> {
  try {
    await import('@fontsource-variable/noto-sans-sc/index.css');
  } catch (error) {
    console.warn('Chinese face', error);
  }
}
