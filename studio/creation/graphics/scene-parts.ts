import { graphicPartIdSchema } from '@quobrix/agent-core/graphics/parts'
import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import { partElements } from './page/part-elements'

export interface GraphicPart {
  id: string
  label: string
  /** Of a part that holds nothing but words. */
  text?: string
}

const MAX_LABEL = 80
const MAX_TEXT = 2000

/** What of a scene's page a person can move, hide or reword, in the order of the document. */
export function readGraphicParts(html: string): GraphicPart[] {
  const page = new DOMParser().parseFromString(html, 'text/html')
  return Array.from(partElements(page.body))
    .filter(([id]) => graphicPartIdSchema.safeParse(id).success)
    .map(([id, element]) => {
      const label = ['data-part-label', 'aria-label'].map((name) => element.getAttribute(name)?.trim())
      const text = element.childElementCount === 0 ? element.textContent.replace(/\s+/g, ' ').trim() : ''
      return {
        id,
        label: (label.find(Boolean) ?? labelOf(id)).slice(0, MAX_LABEL),
        ...(text && { text: text.slice(0, MAX_TEXT) }),
      }
    })
}

/** "mainTitle" and "main-title" read "Main title". */
function labelOf(id: string): string {
  const words = id.replace(/([a-z\d])([A-Z])/g, '$1 $2').replace(/[-_.:]+/g, ' ')
  return capitalized(words.trim().toLowerCase())
}
