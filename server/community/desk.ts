/** What the community's paths share. */
import type { Office } from '../accounts/office';
import { Drafts } from '../requests/drafts';
import { Manners } from './manners';
import { openSquare } from './square';

export function openDesk(office: Office) {
  const square = openSquare(office);
  return { ...office, ...square, manners: new Manners(office, square), drafts: new Drafts() };
}

export type Desk = ReturnType<typeof openDesk>;
