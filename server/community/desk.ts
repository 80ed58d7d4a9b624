/** What the community's paths share. */
import type { Office } from '../accounts/office';
import { Manners } from './manners';
import { openSquare } from './square';

/**
 * Where both objects have a field of the same name, the one from `square` wins.
 */
export function openDesk(office: Office) {
  const square = openSquare(office);
  return { ...office, ...square, manners: new Manners(office, square) };
}

export type Desk = ReturnType<typeof openDesk>;
