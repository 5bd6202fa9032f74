/** The canvas around the scene's body is no canvas of the scene: its scripts must not find it as the first one. */
export function hideFromScene(canvas: Element, body: Element): void {
  const { querySelector, querySelectorAll, getElementsByTagName } = Document.prototype
  document.querySelector = (selector: string) => {
    const found = querySelector.call(document, selector)
    return found === canvas ? body.querySelector(selector) : found
  }
  document.querySelectorAll = (selector: string) => {
    const found = querySelectorAll.call(document, selector)
    return canvas.matches(selector) ? body.querySelectorAll(selector) : found
  }
  document.getElementsByTagName = (name: string) =>
    name.toLowerCase() === 'canvas'
      ? body.getElementsByTagName(name)
      : getElementsByTagName.call(document, name)
}
