/**
 * Updates the text and CSS classes of an element that changes often. Values that are the same as before aren't written
 * to the page again.
 */
export class ElementTextUpdater {
  private readonly node = document.createTextNode('');
  private text = '';
  private classes = '';

  constructor(private readonly element: Element) {
    element.replaceChildren(this.node);
  }

  write(text: string, classes: string): void {
    if (text !== this.text) {
      this.node.data = this.text = text;
      // If the text node has no parent, the browser's page translation has replaced it with an element of its own.
      if (!this.node.parentNode) this.element.replaceChildren(this.node);
    }
    if (classes !== this.classes) this.element.className = this.classes = classes;
  }
}
