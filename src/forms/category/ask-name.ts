import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { ui } from '../../foundation/ui';

/** Asks for a category's name. One that the diary has, also by its translated name, is answered as the diary calls it. */
export async function askCategory(): Promise<string | null> {
  const name = (await ui.prompt(T('Новая категория'), T('Название')))?.trim();
  if (!name) return null;
  return engine.get()?.categories.find((category) => category.name === name || T(category.name) === name)?.name ?? name;
}
