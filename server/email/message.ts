export interface EmailContent {
  subject: string;
  text: string;
}

export interface EmailMessage extends EmailContent {
  to: readonly string[];
  /** JPEG files. */
  pictures?: readonly Buffer[];
}

/** Fails when the letter didn't go. */
export type EmailTransport = (letter: EmailMessage) => Promise<void>;
