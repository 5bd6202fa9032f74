/*
 * Checks the fields of a stored item one by one with the reader that ITEM_FIELDS holds for each
 * name, and drops a field whose reader returns undefined. Fields without a reader pass through. A
 * graphic scene is refused as a whole when its place or measures fail, while bad controls only
 * drop out of its list.
 */
import type { GraphicControl } from '@quobrix/agent-core/graphics/controls'
import {
  type GraphicSceneReference,
  graphicSceneReferenceSchema,
} from '@quobrix/agent-core/graphics/stored-scenes'
import { isRecord } from '@quobrix/agent-core/plain-data'
import { patchRecord } from '../core/patch-record'
import { ITEM_FIELDS } from '../records/items'
import { keptListOf, type Reader, readPositive } from '../values/field-readers'
import type { Fields } from '../values/stored-fields'

const readControl: Reader<GraphicControl> = (value) =>
  isRecord(value) && typeof value.id === 'string' ? (value as GraphicControl) : undefined

/** Names folders of the workspace, so both parts of its place are checked. */
export const readScene: Reader<GraphicSceneReference> = (value) => {
  if (!isRecord(value)) return undefined
  const { projectId, revision } = graphicSceneReferenceSchema.shape
  const isUsable =
    projectId.safeParse(value.projectId).success &&
    revision.safeParse(value.revision).success &&
    [value.width, value.height, value.fps, value.durationFrames].every(readPositive)
  if (!isUsable) return undefined
  return patchRecord(value as GraphicSceneReference, {
    controls: keptListOf(readControl)(value.controls) ?? [],
  })
}

/**
 * A map, so that a stored field named like an inherited object member, such as "constructor",
 * finds no reader.
 */
const READERS = new Map(Object.entries(ITEM_FIELDS))

/** The item with every field of a kind that its readers expect; the same one when nothing is amiss. */
export function readItemFields(item: Fields): Fields {
  let clean = item
  for (const [field, value] of Object.entries(item)) {
    const read = READERS.get(field)
    const content = field === '__proto__' ? undefined : read ? read(value) : value
    if (content === value) continue
    // Copied at the first difference only, so the given item is never changed.
    if (clean === item) clean = { ...item }
    if (content === undefined) delete clean[field]
    else clean[field] = content
  }
  return clean
}
