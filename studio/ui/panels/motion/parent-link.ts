/*
 * Decides whether one layer may become the parent of another, and carries the change out. The whip
 * and the menu both check through refusalNow, which runs validateParentLink on the current stores.
 * The setter does not check by itself, so callers have to validate a new parent first.
 */
import { dependsThroughParentsOrLinks, drivesTransformElsewhere } from '@/animation/drivers/dependencies'
import { notices } from '@/base/notices'
import type { Translate } from '@/base/translate'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { type ParentBehavior, setTransformParentForItems } from '@/editing/structure/parents'
import type { PickWhipTarget } from '@/ui/timeline/keyframes/pick-whip'

interface ParentRefusal {
  reason: keyof typeof REFUSAL_KEYS
  /** The layer that the text names. */
  itemName: string
}

/**
 * Endings of the translation keys: 'cycle' leads to `editor.compose.parentPickWhipCycle`. The
 * reasons are typed from these names, so a new reason needs an entry here and a text to go with
 * it.
 */
const REFUSAL_KEYS = {
  self: 'Self',
  'unsupported-child': 'UnsupportedChild',
  'unsupported-parent': 'UnsupportedTarget',
  'already-parented': 'AlreadyParented',
  cycle: 'Cycle',
  'duplicate-transform': 'DuplicateTransform',
} as const

/** Sounds stand nowhere. */
export function canBeParented({ type }: Pick<TimelineItem, 'type'>): boolean {
  return type !== 'audio'
}

/** A layer that was freed may keep a binding to none, which holds it in its place. */
export function parentIdOf(item: TimelineItem | undefined): string | undefined {
  // A missing parent and an empty id both become undefined, so callers have one value to test for.
  return item?.transformParent?.parentItemId || undefined
}

/** Null when the link may be made; layers that nobody knows are left to the command. */
export function validateParentLink(
  childItemId: string,
  parentItemId: string,
  itemById: Pick<ReadonlyMap<string, TimelineItem>, 'get'>,
  keyframesByItemId: Pick<ReadonlyMap<string, ItemKeyframes>, 'get'>,
): ParentRefusal | null {
  const child = itemById.get(childItemId)
  const parent = itemById.get(parentItemId)
  if (!child || !parent) return null
  const refuse = (reason: ParentRefusal['reason'], { label, type }: TimelineItem): ParentRefusal => ({
    reason,
    itemName: label || type,
  })
  // Both dependency checks take the look-up of items first and that of keyframes second.
  const lookUps = [(id: string) => itemById.get(id), (id: string) => keyframesByItemId.get(id)] as const
  // The first match decides the text, so the order matters. A layer under itself is reported as
  // such before the circle check is reached, and a sound that is the child is named before the
  // parent is looked at.
  if (childItemId === parentItemId) return refuse('self', child)
  if (!canBeParented(child)) return refuse('unsupported-child', child)
  if (!canBeParented(parent)) return refuse('unsupported-parent', parent)
  if (child.transformParent?.parentItemId === parentItemId) return refuse('already-parented', parent)
  // With hand under arm and finger under hand, arm under finger is refused here.
  if (dependsThroughParentsOrLinks(childItemId, parentItemId, ...lookUps)) return refuse('cycle', parent)
  // Refuses a parent that already drives the child's transform in another way, such as a link from
  // its rotation, since the transform would then apply twice.
  if (drivesTransformElsewhere(childItemId, parentItemId, ...lookUps))
    return refuse('duplicate-transform', parent)
  return null
}

export function parentLinkRefusalText(translate: Translate, { reason, itemName }: ParentRefusal): string {
  return translate(`editor.compose.parentPickWhip${REFUSAL_KEYS[reason]}`, { name: itemName })
}

/** The layer whose row lies under a point of the window. */
export function resolveParentPickTarget(
  x: number,
  y: number,
  childItemId: string,
  translate: Translate,
): PickWhipTarget<string> | null {
  // The point may hit a button or an icon inside the row, so the search climbs to the element that
  // carries the layer's id. Outside any row there is no target.
  const element = document.elementFromPoint(x, y)?.closest<HTMLElement>('[data-motion-layer-item-id]')
  const parentItemId = element?.dataset.motionLayerItemId
  if (!element || !parentItemId) return null
  // A refused row is still returned with its element, so that it can be marked as rejected during
  // the drag.
  const refusal = refusalNow(childItemId, parentItemId)
  return refusal
    ? { element, rejection: parentLinkRefusalText(translate, refusal) }
    : { element, target: parentItemId }
}

/** What the parent menu does; undefined takes the parent away. */
export function applyParentChoice(
  childItemId: string,
  parentItemId: string | undefined,
  translate: Translate,
): void {
  // Choosing the present parent again ends here; further on it would be refused as already
  // parented and raise a notice. Choosing none for a layer without a parent ends here too.
  if (parentItemId === parentIdOf(ItemsStore.getState().itemById.get(childItemId))) return
  // Taking a parent away needs no check.
  const refusal = parentItemId ? refusalNow(childItemId, parentItemId) : null
  if (refusal) notices.error(parentLinkRefusalText(translate, refusal))
  else setParentAtShownFrame(childItemId, parentItemId)
}

/** At the frame on the screen, which may be that of a scrub. */
export function setParentAtShownFrame(
  childItemId: string,
  parentItemId: string | undefined,
  behavior?: ParentBehavior,
): void {
  // The preview frame wins while there is one. Frame 0 is a valid preview, which is why only null
  // or undefined falls back to the current frame.
  const { previewFrame, currentFrame } = PlaybackStore.getState()
  setTransformParentForItems({
    childItemIds: [childItemId],
    parentItemId,
    behavior,
    frame: previewFrame ?? currentFrame,
    canvas: openTimelineCanvas(),
  })
}

/**
 * Reads both stores on each call, so a check made during a drag sees the document as it is then.
 */
function refusalNow(childItemId: string, parentItemId: string): ParentRefusal | null {
  const { itemById } = ItemsStore.getState()
  const { keyframesByItemId } = KeyframesStore.getState()
  return validateParentLink(childItemId, parentItemId, itemById, keyframesByItemId)
}
