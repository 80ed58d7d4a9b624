/** What was made of a text while somebody may still send it again, as after an answer that was lost. A restart forgets it. */
import { longAgo } from '../../src/foundation/time/age';
import { REPEAT_MS } from './repeats';

interface Made {
  draft: string;
  record: number;
  at: number;
}

export class Drafts {
  /** By account; the oldest first. */
  private readonly made = new Map<string, Made[]>();

  keep(account: string, draft: string | null | undefined, record: number): void {
    const recent = this.recent(account).filter((one) => one.record !== record);
    if (draft) this.made.set(account, [...recent, { draft, record, at: Date.now() }]);
    for (const oldest of this.made.keys()) {
      if (this.recent(oldest).length > 0) return;
      this.made.delete(oldest);
    }
  }

  recordOf(account: string, draft: string | null | undefined): number | undefined {
    return this.recent(account).find((one) => one.draft === draft)?.record;
  }

  draftOf(account: string, record: number): string | undefined {
    return this.recent(account).find((one) => one.record === record)?.draft;
  }

  private recent(account: string): Made[] {
    return (this.made.get(account) ?? []).filter(({ at }) => !longAgo(at, REPEAT_MS));
  }
}
