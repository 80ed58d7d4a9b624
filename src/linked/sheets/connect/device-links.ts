/** The links of this device's portfolios. */
import { pf } from '../../../app/pf';
import type { AccountLink } from '../../../diary/types';
import { api } from '../../api';

/** `whole` is false while the file of some portfolio can't be read. */
export function listDeviceLinks(): { links: AccountLink[]; whole: boolean } {
  const others = pf.others();
  const links = [api.link(), ...others.map(({ db }) => api.link(db))].filter((of) => of !== null);
  return { links, whole: others.length >= pf.count() - 1 };
}

/** Deletes from the vault the keys that no portfolio uses. One that can't be read may use any of them. */
export function forgetUnused(): void {
  const { links, whole } = listDeviceLinks();
  if (!whole) return;
  for (const { id, ex, hint } of api.keys())
    if (!links.some((of) => of.ex === ex && of.hint === hint)) api.removeKey(id);
}

/** For after a wait: the link of the portfolio that is open now, as long as it stays the open one. The cloud copy may renew the record. */
export function trackOpenLink(): () => AccountLink | null {
  const id = pf.current();
  return () => (pf.current() === id ? api.link() : null);
}
