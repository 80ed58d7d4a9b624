export interface CloudCopy {
  /** The diary's data may have changed. */
  changed(): void;
  /**
   * All data of this device are about to be deleted. Nothing of the diary that begins now is uploaded, merged or refilled
   * by itself: its first difference from the account's copy is a conflict.
   */
  begunAnew?(): void;
  status?(): { savedAt?: number | null; conflict?: unknown; newer?: unknown; error?: string | null };
  /** One round of the copy: what waits goes up, a newer copy is noticed. */
  check?(): unknown;
  /** Uploads now what differs from the copy last agreed. */
  flush?(): unknown;
}
