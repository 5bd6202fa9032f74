/** Changes to the scene for one frame, and the way back. */
export class FrameUndo {
  private readonly steps: (() => void)[] = []

  add(step: () => void): void {
    this.steps.push(step)
  }

  setStyle(element: ElementCSSInlineStyle & Element, properties: Readonly<Record<string, string>>): void {
    // The whole attribute is kept, not single properties, so its exact text returns; null means
    // that there was none.
    const before = element.getAttribute('style')
    this.add(() => {
      if (before === null) element.removeAttribute('style')
      else element.setAttribute('style', before)
    })
    for (const [name, value] of Object.entries(properties))
      element.style.setProperty(name, value, 'important')
  }

  insert(element: Element, place: (element: Element) => void): void {
    place(element)
    this.add(() => element.remove())
  }

  /** The last change first. */
  run(): void {
    // Of several changes to one element, the oldest attribute must be restored last. Emptying the
    // list makes a second run do nothing.
    for (const step of this.steps.splice(0).reverse()) step()
  }
}
