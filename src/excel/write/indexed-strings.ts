/** Gives each different text a number, from 0, in the order in which the texts are added. */
export class UniqueStringList {
  readonly #numbers = new Map<string, number>();

  constructor(...first: string[]) {
    for (const text of first) this.getIndex(text);
  }

  /** Returns the text's number and adds the text if it is new. */
  getIndex(text: string): number {
    const number = this.#numbers.get(text) ?? this.#numbers.size;
    this.#numbers.set(text, number);
    return number;
  }

  list(): string[] {
    return [...this.#numbers.keys()];
  }
}
