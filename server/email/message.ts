export interface EmailContent {
  subject: string;
  text: string;
}

export interface EmailMessage extends EmailContent {
  to: readonly string[];
  /** The attached pictures, as JPEG files. */
  pictures?: readonly Buffer[];
}

/** Sends an e-mail. Rejects if that fails. */
export type EmailTransport = (email: EmailMessage) => Promise<void>;
