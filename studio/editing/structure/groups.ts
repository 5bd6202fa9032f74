/*
 * Makes, dissolves and refits groups of layers, and keeps the keys that group states put on those
 * layers up to date. A group is a controller item, and its layers are the items whose transform
 * parent it is; that link is looked up in the store when needed and kept nowhere else. Grouping,
 * ungrouping and fitting all rebind layers so that they stay in place. States work the other way
 * round: after an edit, the follow-up compares the groups before and after, works out the keys of
 * the changed ones and replaces the state keys of their layers. Ungrouping first settles those
 * keys into plain values.
 */
import { isColorProperty } from '@quobrix/agent-core/catalogue/property-keys'
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { stateAnimationKeys } from '@/animation/drivers/behaviours'
import { animatableColorKeys, colorPropertyReader } from '@/animation/properties/animatable-properties'
import { propertyAccess } from '@/animation/properties/property-access'
import { radians } from '@/animation/values/box-matrix'
import { resolveVectorProperties } from '@/animation/values/evaluate-item'
import { fittedTransform } from '@/animation/values/fitted-transform'
import { interpolateColorKeyframes, propertyKeysOf } from '@/animation/values/interpolation'
import { worldToLocalTransform, worldTransformOf } from '@/animation/values/parents'
import { formatHexColor, parseHexColor } from '@/base/color'
import { newId } from '@/base/ids'
import { translate } from '@/base/translate'
import { HistoryStore, runHistoryCommand } from '@/document/core/history'
import { removeItems } from '@/document/core/item-commands'
import { isGroupController, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { uniqueLayerLabel } from '@/document/core/open-timeline'
import { createTrack, normalizeTrackGroups } from '@/document/core/tracks'
import type {
  Canvas,
  ControllerItem,
  EditorSnapshot,
  GroupStateLayer,
  GroupStates,
  GroupStyle,
  ItemTransform,
  KeySource,
  TimelineItem,
  Track,
} from '@/document/records'
import { editableItem } from '../keys/editable-item'
import { openExpressionContext, openTimelineCanvas } from '../keys/evaluation-context'
import { findKeyframeLane } from '../keys/lanes'
import { writeOwnValue } from '../keys/property-writer'
import type { KeyEntry, Outcome } from '../records'
import { trackLockRefusal } from '../refusals'
import { boxCorners } from './box-corners'
import { bindToParent, createGroupController, type GroupPlan, type GroupRequest } from './group-controller'
import { isFrameReserved, isStateKey, writeStateKeys } from './group-state-keys'
import { groupTrackPlacement } from './group-tracks'
import { openTransformResolver, setTransformParentInSteps } from './parents'

type Padding = readonly [top: number, right: number, bottom: number, left: number]

/**
 * Capturing, keying and the change signature all go by this list, so a property added here enters
 * all three and has to be a numeric field of the transform.
 */
const STATE_VALUES = ['x', 'y', 'width', 'height', 'rotation', 'opacity'] as const
/**
 * The `kind` is what marks a key as written by a state. Without it the next sync would take the
 * key for one made by hand, keep it and treat its frame as reserved.
 */
const STATE_SOURCE: KeySource = { kind: 'group-state' }

type BoxRequest = GroupRequest & { groupStyle?: GroupStyle }

/** A new group controller around the layers. */
export function groupItemsInBox(request: BoxRequest): Outcome<{ group: TimelineItem }> {
  return runAtOnce(groupInBoxInSteps(request))
}

export function groupInBoxInSteps({
  groupStyle,
  ...request
}: BoxRequest): Generator<void, Outcome<{ group: TimelineItem }>> {
  // The tracks are read when the planner is called, after the pauses over the layers, not when the
  // request comes in.
  return createGroupController(request, 'GROUP_IN_BOX', (children, childWorlds) =>
    planGroupInBox({ children, childWorlds, tracks: ItemsStore.getState().tracks, groupStyle }),
  )
}

function planGroupInBox({
  children,
  childWorlds,
  tracks,
  groupStyle = {},
}: {
  children: readonly TimelineItem[]
  childWorlds: readonly ItemTransform[]
  tracks: readonly Track[]
  groupStyle?: GroupStyle
}): GroupPlan | undefined {
  // Measured from world transforms and without a turn, so the new controller starts upright even
  // around turned layers.
  const box = groupBoundingBox(childWorlds, groupStyle.padding)
  if (!box) return undefined
  const label = uniqueLayerLabel(translate('timeline.trackMenu.groupName'))
  const { order, parentTrackId } = groupTrackPlacement(children, tracks, 'below')
  const track: Track = {
    ...createTrack({ tracks, kind: 'video', order, name: label }),
    ...(parentTrackId && { parentTrackId }),
  }
  const from = Math.min(...children.map((child) => child.from))
  const controller: ControllerItem = {
    id: newId(),
    type: 'controller',
    controllerKind: 'group',
    groupStyle,
    trackId: track.id,
    from,
    durationInFrames: Math.max(1, Math.max(...children.map(itemEnd)) - from),
    label,
    transform: { ...box, rotation: 0, opacity: 1, aspectRatioLocked: false },
  }
  return { controller, track }
}

interface UngroupRequest {
  groupItemIds: readonly string[]
  frame: number
  canvas: Canvas
}

/** Dissolves groups; their layers keep their place, and tracks that only the groups used go. */
export function ungroupItems(request: UngroupRequest): Outcome {
  const payload = { groupIds: request.groupItemIds }
  // Settling, rebinding, removing and the change of tracks are separate edits; the history group
  // makes them one step to undo.
  return HistoryStore.getState().group({ type: 'UNGROUP', payload }, () => runAtOnce(ungroupInSteps(request)))
}

/** Inside a command. */
export function* ungroupInSteps({ groupItemIds, frame, canvas }: UngroupRequest): Generator<void, Outcome> {
  const { itemById } = ItemsStore.getState()
  // Ids that are unknown or name no group are passed over; the request is refused only when no
  // group is left.
  const groups = [...new Set(groupItemIds)].flatMap((id) => itemById.get(id) ?? []).filter(isGroupController)
  const groupIds = new Set(groups.map((group) => group.id))
  // A group inside another that is dissolved along with it needs no new parent, as it is removed
  // itself.
  const children = groups.flatMap(childrenOf).filter((child) => !groupIds.has(child.id))
  if (groups.length === 0) return { ok: false, reason: 'no-group' }
  const locked = trackLockRefusal([...groups, ...children].map(({ trackId }) => trackId))
  if (locked) return locked
  // Done before the rebinding, so that the new bindings start from the values that the states
  // showed at this frame.
  for (const child of children) settleStateKeys(child, frame)
  // Gathered in full before the first layer is moved, while the chain of parents is still as
  // stored.
  const outerParents = new Map(children.map((child) => [child.id, parentBeyond(child, groupIds)]))
  // Layers are rebound in batches by their new parent; `undefined` is a batch too, of those that
  // become free.
  for (const parentItemId of new Set(outerParents.values())) {
    const childItemIds = [...outerParents.keys()].filter((id) => outerParents.get(id) === parentItemId)
    yield* setTransformParentInSteps({ childItemIds, parentItemId, frame, canvas })
  }
  // By now the layers hang elsewhere, so none of them points to a group that is gone.
  removeItems([...groupIds])
  const { tracks, itemsByTrackId, setTracks } = ItemsStore.getState()
  // Read after the removal, so the groups no longer count as items of their tracks. Tracks that
  // were empty before and held no group are left alone.
  const emptied = new Set(groups.map((group) => group.trackId).filter((id) => !itemsByTrackId.has(id)))
  setTracks(normalizeTrackGroups(tracks.filter((track) => !emptied.has(track.id))))
  return { ok: true }
}

/** Draws the box of a group around its layers, which stay. A box with keys keeps them. */
export function fitGroup({
  groupItemId,
  canvas,
  frame,
}: {
  groupItemId: string
  canvas: Canvas
  frame: number
}): boolean {
  const group = editableItem(groupItemId)
  if (group?.type !== 'controller' || !isGroupController(group)) return false
  const keyframes = KeyframesStore.getState().getKeyframesForItem(groupItemId)
  // Rotation is not in the list: fitting leaves the turn as it is, so keys on it do not stand in
  // the way.
  const isKeyed = ['x', 'y', 'width', 'height'].some((property) => findKeyframeLane(keyframes, property))
  const resolver = openTransformResolver(frame, canvas)
  const children = childrenOf(group)
  const world = worldTransformOf(group, resolver)
  // Measured along the group's own axes in the world, so a turned group gets a close box and not
  // an upright one.
  const box = groupBoundingBox(
    children.map((child) => worldTransformOf(child, resolver)),
    group.groupStyle?.padding,
    world.rotation,
  )
  if (!box || isKeyed) return false
  // The anchors are left out, so the fitted box does not carry over a pivot that was set for the
  // old one.
  const { anchorX: _x, anchorY: _y, ...around } = { ...world, ...box }
  // The box is in world terms. A group with a parent or a rig stores its transform relative to
  // that, so the box has to be converted first.
  const { x, y, width, height } =
    group.transformParent || group.rig ? worldToLocalTransform(group, around, resolver) : box
  // Rotation, opacity and the rest come from the stored transform and not from the world one,
  // which includes what the parents add.
  const { anchorX: _ownX, anchorY: _ownY, ...own }: ItemTransform = group.transform ?? around
  const transform: ItemTransform = { ...own, x, y, width, height }
  const patches = runAtOnce(bindToParent(children, { ...group, transform }, frame, canvas))
  if (!patches) return false
  // The new box and the new bindings go in together; either one alone would shift the layers.
  runHistoryCommand(
    'FIT_GROUP',
    () => ItemsStore.getState()._updateItems([[groupItemId, { transform }], ...patches]),
    { groupItemId },
  )
  return true
}

/** The box around others, in its own turn; padding goes round it. */
export function groupBoundingBox(
  boxes: readonly ItemTransform[],
  [top, right, bottom, left]: Padding = [0, 0, 0, 0],
  rotation = 0,
): { x: number; y: number; width: number; height: number } | undefined {
  if (boxes.length === 0) return undefined
  const cos = Math.cos(radians(rotation))
  const sin = Math.sin(radians(rotation))
  const corners = boxes.flatMap((box) => boxCorners(box))
  // Projects the corners onto the axes of the turned box, so that a plain minimum and maximum give
  // its sides. At 90 degrees the corner (10, 0) becomes 0 across and -10 down.
  const across = corners.map(({ x, y }) => x * cos + y * sin)
  const down = corners.map(({ x, y }) => y * cos - x * sin)
  const [start, end] = [Math.min(...across) - left, Math.max(...across) + right]
  const [upper, lower] = [Math.min(...down) - top, Math.max(...down) + bottom]
  const centre = { x: (start + end) / 2, y: (upper + lower) / 2 }
  // The centre was found along the turned axes and is turned back here: 0 across and -10 down at
  // 90 degrees gives (10, 0) again. Sides are at least 1, even around a box without size.
  return {
    x: centre.x * cos - centre.y * sin,
    y: centre.x * sin + centre.y * cos,
    width: Math.max(1, end - start),
    height: Math.max(1, lower - upper),
  }
}

/** How the layers of a group stand and are coloured at a frame of the timeline, by their ids. */
export function captureGroupState(
  groupId: string,
  frame: number,
): ReadonlyMap<string, Pick<GroupStateLayer, 'values' | 'colors'>> {
  const group = ItemsStore.getState().itemById.get(groupId)
  const layers = (group ? childrenOf(group) : []).map((child) => {
    // Relative to the group and not to the canvas, so a captured state still holds after the group
    // is moved.
    const values = ownTransformAt(child, frame)
    const keyframes = KeyframesStore.getState().getKeyframesForItem(child.id)
    const colors = animatableColorKeys(child).flatMap((property) => {
      const base = colorPropertyReader(property)?.read(child) ?? ''
      const keys = propertyKeysOf(keyframes, property)
      // Keys count from the start of the layer: frame 20 of the timeline is frame 10 of a layer
      // that starts at 10. Without keys the stored colour stands.
      const shown = keys.length > 0 ? interpolateColorKeyframes(keys, frame - child.from, base) : base
      const color = cleanColor(shown)
      // A colour that cannot be parsed is left out of the state.
      return color ? [[property, color] as const] : []
    })
    const state = {
      values: Object.fromEntries(STATE_VALUES.map((property) => [property, values[property]])),
      ...(colors.length > 0 && { colors: Object.fromEntries(colors) }),
    }
    return [child.id, state] as const
  })
  return new Map(layers)
}

/** The keys that move a group's layers between its states. */
function groupStateKeyEntries(
  group: TimelineItem,
  items: readonly TimelineItem[],
  source: KeySource,
): KeyEntry[] {
  const groupStates = group.type === 'controller' ? group.groupStates : undefined
  if (!groupStates) return []
  const children = items.filter((item) => item.transformParent?.parentItemId === group.id)
  return children.flatMap((child) => {
    const keyframes = KeyframesStore.getState().getKeyframesForItem(child.id)
    return statedProperties(groupStates, child).flatMap((property) => {
      const animation = stateAnimationKeys(groupStates, group.from, child, property, 'scalar')
      return (animation?.keys ?? []).flatMap(({ frame, value, easing }): KeyEntry[] => {
        const clean = isColorProperty(property) ? cleanColor(String(value)) : Number(value)
        // Unreadable colours and numbers that are not finite give no key at all.
        const isUsable = typeof clean === 'string' || (clean !== null && Number.isFinite(clean))
        if (!isUsable || isFrameReserved(keyframes, property, frame)) return []
        return [{ itemId: child.id, property, frame, value: clean, easing, source }]
      })
    })
  })
}

function statedProperties({ states }: GroupStates, { id }: TimelineItem): string[] {
  // The check for an own property keeps an id such as `constructor` from finding what every object
  // inherits.
  const colors = states.flatMap(({ layers }) =>
    Object.hasOwn(layers, id) ? Object.keys(layers[id]?.colors ?? {}) : [],
  )
  return [...STATE_VALUES, ...new Set(colors)]
}

/** Follows every edit, undo and redo: the keys of group states stay true to their groups and layers. */
export function resyncGroupStates(before: EditorSnapshot): void {
  const { items } = ItemsStore.getState()
  // The same array means that no item has changed, which spares the comparison of all groups.
  if (items === before.items) return
  const now = groupsWithStates(items)
  const earlier = groupsWithStates(before.items)
  // Ids from both sides, so that a group that was deleted or lost its states is noticed as well as
  // a new one.
  const changed = [...new Set([...earlier.keys(), ...now.keys()])].filter((id) => {
    const [current, previous] = [now.get(id), earlier.get(id)]
    return current?.groupStates !== previous?.groupStates || current?.signature !== previous?.signature
  })
  if (changed.length === 0) return
  const entriesOf = new Map<string, KeyEntry[]>()
  for (const id of changed) {
    for (const childId of [...(earlier.get(id)?.childIds ?? []), ...(now.get(id)?.childIds ?? [])]) {
      // Starts each former and present layer with an empty list. A layer that has left its group
      // gets nothing more below, and so loses its state keys.
      entriesOf.set(childId, [])
    }
  }
  const { itemById } = ItemsStore.getState()
  for (const id of changed) {
    const group = now.has(id) && itemById.get(id)
    for (const entry of group ? groupStateKeyEntries(group, items, STATE_SOURCE) : []) {
      entriesOf.get(entry.itemId)?.push(entry)
    }
  }
  // Written after all changed groups are gone through, because a write replaces all state keys of
  // a layer. One that went from one group to another thus ends with the keys of its new group.
  for (const [itemId, entries] of entriesOf) {
    if (itemById.has(itemId)) writeStateKeys(itemId, entries)
  }
}

/** With what the keys of its states depend on. */
function groupsWithStates(items: readonly TimelineItem[]) {
  const groups = items.filter((item) => item.type === 'controller')
  return new Map(
    groups.flatMap((group) => {
      const { groupStates } = group
      if (!groupStates) return []
      const children = items.filter((item) => item.transformParent?.parentItemId === group.id)
      const signature = children
        .map((child) => {
          const own = statedProperties(groupStates, child).map((key) => propertyAccess(key)?.read(child))
          // The start counts relative to the group: moving group and layers together by 10 frames
          // leaves the signature alone, while moving one layer changes it.
          return [child.id, child.from - group.from, ...own].join()
        })
        .join(';')
      return [[group.id, { groupStates, signature, childIds: children.map((child) => child.id) }] as const]
    }),
  )
}

/** The layer keeps for good what a state gives it at the frame. */
function settleStateKeys(child: TimelineItem, frame: number): void {
  const lanes = KeyframesStore.getState().getKeyframesForItem(child.id)?.properties ?? []
  if (lanes.length === 0) return
  // Has to be read before the state keys are cleared below, as they are part of what shows.
  const shown = ownTransformAt(child, frame)
  // A lane that also has keys made by hand is not settled, since those keys go on giving its
  // value. The check of the length is needed because `every` holds for an empty lane.
  const settled = lanes
    .filter((lane) => lane.keyframes.length > 0 && lane.keyframes.every(isStateKey))
    .map(({ property, keyframes }) => {
      const isColor = isColorProperty(property)
      const value = isColor
        ? interpolateColorKeyframes(keyframes, frame - child.from, '')
        : shown[property as 'x']
      return { property, value }
    })
  // Clears the state keys from mixed lanes too; keys made by hand remain.
  writeStateKeys(child.id, [])
  for (const { property, value } of settled) writeOwnValue(child.id, property, value)
}

function ownTransformAt(item: TimelineItem, frame: number): ItemTransform {
  const canvas = openTimelineCanvas()
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  const base = fittedTransform(item, canvas)
  // The result is relative to the parent; the world transform is not worked out here.
  return resolveVectorProperties(base, keyframes, frame - item.from, canvas.fps, openExpressionContext(frame))
}

function childrenOf(group: TimelineItem): TimelineItem[] {
  return ItemsStore.getState().items.filter((item) => item.transformParent?.parentItemId === group.id)
}

/** The nearest parent that is not dissolved itself. */
function parentBeyond(item: TimelineItem, groupIds: ReadonlySet<string>): string | undefined {
  const { itemById } = ItemsStore.getState()
  const met = new Set<string>()
  let parentId = item.transformParent?.parentItemId
  // Climbs past dissolved groups: with only the inner of two nested groups dissolved, its layer
  // goes to the outer one; with both, it becomes free. The set of visited ids ends the climb
  // should the parents form a ring.
  while (parentId && groupIds.has(parentId) && !met.has(parentId)) {
    met.add(parentId)
    parentId = itemById.get(parentId)?.transformParent?.parentItemId
  }
  // After a ring the last id is still a dissolved group, and a parent may no longer be stored;
  // both give no parent.
  return parentId && itemById.has(parentId) && !groupIds.has(parentId) ? parentId : undefined
}

function cleanColor(text: string): string | null {
  const color = parseHexColor(text)
  return color && formatHexColor(color)
}
