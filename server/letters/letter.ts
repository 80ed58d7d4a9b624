export interface Words {
  subject: string;
  text: string;
}

export interface Letter extends Words {
  to: readonly string[];
  /** JPEG files. */
  pictures?: readonly Buffer[];
}

/** Fails when the letter didn't go. */
export type Carrier = (letter: Letter) => Promise<void>;
