/** A text and its classes that every tick writes anew. It remembers them, so the page is never asked what it shows. */
export class LiveText {
  private readonly node = document.createTextNode('');
  private text = '';
  private classes = '';

  constructor(private readonly element: Element) {
    element.replaceChildren(this.node);
  }

  write(text: string, classes: string): void {
    if (text !== this.text) {
      this.node.data = this.text = text;
      // A browser that translates the page has put an element of its own there.
      if (!this.node.parentNode) this.element.replaceChildren(this.node);
    }
    if (classes !== this.classes) this.element.className = this.classes = classes;
  }
}
