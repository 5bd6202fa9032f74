import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { updateItem } from '@/document/core/item-commands'
import type { GraphicItem } from '@/document/records'

/** What a person sets by hand stays when the scene is made anew. */
export function keepEditedControl({ id, editedControls = [] }: GraphicItem, property: string): void {
  const parsed = parsePropertyKey(property)
  if (parsed?.kind !== 'graphicControl' || editedControls.includes(parsed.controlId)) return
  updateItem(id, { editedControls: [...editedControls, parsed.controlId] })
}
