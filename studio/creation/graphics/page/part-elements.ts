const MAX_PARTS = 64
const SKIPPED_TAGS = 'script, style, template, link, meta, title, base'

/** The named parts of a scene's page: by `data-part`, else by id. The first of a name has it. */
export function partElements(root: ParentNode): Map<string, Element> {
  const parts = new Map<string, Element>()
  for (const element of root.querySelectorAll('[data-part], [id]')) {
    if (parts.size === MAX_PARTS) break
    const id = element.getAttribute('data-part') || element.id
    if (id && !parts.has(id) && !element.matches(SKIPPED_TAGS)) parts.set(id, element)
  }
  return parts
}
