/*
 * Runs after an agent's edit has reached the stores and compares them with the state before it.
 * Protected items that were removed or changed raise an error, as do conflicts with the person's
 * manual changes unless overriding is allowed. What passes gets its ownership recorded in a single
 * update at the end, so a refusal writes no marks; the edit itself is not rolled back here.
 */
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { manualConflicts, ownershipAfterAgentEdit } from '@/document/core/ownership'
import type { ItemKeyframes, ItemOwnership, TimelineItem } from '@/document/records'
import { ToolCallError } from './errors'

/**
 * Must hold the very objects the stores had before the edit. Copies would make untouched items
 * look changed, and an untouched protected one would be refused.
 */
export interface DocumentBefore {
  items: readonly TimelineItem[]
  itemById: { get(id: string): TimelineItem | undefined }
  keyframesByItemId: { get(id: string): ItemKeyframes | undefined }
}

/** Marks what the agent made, and refuses what belongs to the person. */
export function markAgentOwnership(before: DocumentBefore, callId: string, allowOverride: boolean): void {
  const { items, itemById, _updateItems } = ItemsStore.getState()
  const { keyframesByItemId } = KeyframesStore.getState()
  const removed = before.items.find((item) => item.ownership?.protected && !itemById.get(item.id))
  if (removed) {
    const message = `${removed.id} is protected from agent edits, so it cannot be removed.`
    throw new ToolCallError('invalid', message, { protectedItemIds: [removed.id] })
  }

  const marks = items.flatMap((after): [string, { ownership: ItemOwnership | undefined }][] => {
    const earlier = before.itemById.get(after.id)
    // An item without an earlier state is new and gets this call as its maker, in place of
    // ownership it may have brought along.
    if (!earlier) return [[after.id, { ownership: { madeByAgent: { callId } } }]]
    const keyframes = keyframesByItemId.get(after.id)
    const animatedProperties = changedAnimation(before.keyframesByItemId.get(after.id), keyframes)
    // Items are compared by reference, so an unchanged object is skipped unless its keyframes,
    // which live in another store, changed.
    if (earlier === after && animatedProperties.length === 0) return []
    const conflicts = checkOwner(earlier, after, animatedProperties, allowOverride)
    const edit = { before: earlier, after, conflicts, animatedProperties, ...(keyframes && { keyframes }) }
    const ownership = ownershipAfterAgentEdit(edit)
    // Compared as text, since the ownership may be a new object with the same content; equal ones
    // cause no store update.
    const isSame = JSON.stringify(ownership) === JSON.stringify(after.ownership)
    return isSame ? [] : [[after.id, { ownership }]]
  })
  if (marks.length > 0) _updateItems(marks)
}

/** What of the person's own work the edit takes over, once that is allowed. */
function checkOwner(
  before: TimelineItem,
  after: TimelineItem,
  animatedProperties: readonly string[],
  allowOverride: boolean,
): string[] {
  const { id } = before
  // Protection comes first and ignores allowOverride, which lifts manual conflicts alone.
  if (before.ownership?.protected) {
    const message = `${id} is protected from agent edits. Ask the person to turn off Protect from agent in the inspector.`
    throw new ToolCallError('invalid', message, { protectedItemIds: [id] })
  }
  const conflicts = manualConflicts(before, after, animatedProperties)
  if (conflicts.length === 0 || allowOverride) return conflicts
  throw new ToolCallError(
    'invalid',
    `Your changes win: ${conflicts.join(', ')} on ${id} were changed by the person in the editor. Ask them before overriding, then repeat with override: true in edit_properties.`,
    { conflicts: [{ itemId: id, properties: conflicts }] },
  )
}

/** The properties that something else moves than before. */
function changedAnimation(before: ItemKeyframes | undefined, after: ItemKeyframes | undefined): string[] {
  if (before === after) return []
  const earlier = animationByProperty(before)
  const later = animationByProperty(after)
  // Both key sets are joined so that removed animation counts too: a property keyed before and
  // absent now compares text with undefined.
  return [...new Set([...earlier.keys(), ...later.keys()])].filter(
    (property) => JSON.stringify(earlier.get(property)) !== JSON.stringify(later.get(property)),
  )
}

function animationByProperty(container: ItemKeyframes | undefined): Map<string, object[]> {
  const { properties = [], vectorProperties = [], discreteProperties = [] } = container ?? {}
  const { propertyLinks = [], expressions = [], behaviours = [] } = container ?? {}
  const parts = [
    // A lane without keys animates nothing.
    ...[...properties, ...vectorProperties, ...discreteProperties]
      .filter((lane) => lane.keyframes.length > 0)
      .map((lane) => [lane.property, lane] as const),
    ...[...propertyLinks, ...expressions, ...behaviours].map(
      (driver) => [driver.targetProperty, driver] as const,
    ),
  ]
  const byProperty = new Map<string, object[]>()
  // Several parts can move one property, so they are gathered in a list: adding an expression to a
  // keyed property turns [lane] into [lane, expression] and counts as a change.
  for (const [property, part] of parts) {
    const known = byProperty.get(property)
    if (known) known.push(part)
    else byProperty.set(property, [part])
  }
  return byProperty
}
