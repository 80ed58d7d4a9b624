/** Updates the number of unread alerts on the logo and in the side menu, and emits `alerts:changed`. */
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { setText, $$ } from '../../foundation/ui/elements';

export function updateBell(): void {
  const unread = QZ.alerts?.unread() ?? 0;
  for (const badge of $$('.bell-badge, #dr-bell-badge')) {
    badge.hidden = unread === 0;
    setText(badge, unread > 9 ? '9+' : String(unread));
  }
  emit('alerts:changed');
}
