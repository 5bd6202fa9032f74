/*
 * Works out where boxes go when layers are arranged together, and writes the result to the stores
 * for groups with a layout and for clips tiled over the canvas. The scene, group and tile planning
 * computes boxes or moves without writing, while the apply functions read the stores, call that
 * planning and commit through one history command. For a group the path runs from canvas positions
 * into the group's own axes, through the container rules, and back to canvas moves from which the
 * children are bound anew. For tiles, the first clip's id stands for its whole chain, both when
 * planning and when looking up the result.
 */
import { pivotOf, radians } from '@/animation/values/box-matrix'
import { bindTransformParent, localAndWorldTransform, worldTransformOf } from '@/animation/values/parents'
import type { Point, Rect, Size } from '@/base/geometry'
import { firstOf, lookUp } from '@/base/known-entries'
import { HistoryStore, runHistoryCommand } from '@/document/core/history'
import { updateItem } from '@/document/core/item-commands'
import type { ItemPatch } from '@/document/core/item-patch'
import { getItemIntrinsicSize, itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { ContainerLayout, GroupStyle, ItemTransform, TimelineItem } from '@/document/records'
import { transitionChains } from '../clips/transition-chains'
import { indexTransitionsByClip } from '../interaction/timeline-indexes'
import { editableItem } from '../keys/editable-item'
import { openTimelineCanvas } from '../keys/evaluation-context'
import { findKeyframeLane } from '../keys/lanes'
import { arrangeBento, type BentoOptions } from './bento'
import { boxCorners } from './box-corners'
import { stretchBox } from './canvas-constraints'
import { containerContentSize, placeInContainer } from './container-layout'
import { type LayoutMember, mergeClipPieceSlots, orderLayoutSlots } from './group-slots'
import { isStateKey } from './group-state-keys'
import { groupBoundingBox } from './groups'
import { openTransformResolver } from './parents'
import {
  measureSceneNode,
  placeAnchoredNode,
  placeNodesOverRegions,
  placeSceneNode,
  type SceneArea,
  type SceneLayout,
  type SceneMeasure,
  type SceneNode,
} from './scene-nodes'

/** Rows, columns, grids and stacks, anchored nodes and those over a part of a picture. */
export function layoutSceneNodes<Node extends SceneNode>(
  nodes: readonly Node[],
  area: SceneArea,
  measure: SceneMeasure<Node>,
): { boxes: Map<string, Rect>; lines: Map<string, string[]> } {
  // Children of a group get their places through that group, so they must not also be anchored to
  // the area as nodes of their own.
  const held = new Set(nodes.flatMap((node) => (node.kind === 'group' ? (node.children ?? []) : [])))
  const topLevel = nodes.filter((node) => !held.has(node.id))
  const layout: SceneLayout<Node> = {
    nodeById: new Map(nodes.map((node) => [node.id, node])),
    measure,
    sizes: new Map(),
    boxes: new Map(),
    lines: new Map(),
  }
  // Nodes over a region wait until the rest are placed, because they share this layout and can
  // then find the boxes already filled in.
  for (const node of topLevel.filter((entry) => !entry.over)) {
    const size = measureSceneNode(node, area.safe, layout)
    placeSceneNode(node, placeAnchoredNode(node, size, area), layout)
  }
  placeNodesOverRegions(
    topLevel.filter((node) => node.over),
    layout,
  )
  return { boxes: layout.boxes, lines: layout.lines }
}

/**
 * The new box of a group with a layout, and how far its layers move on the canvas. Members stand by their centres on
 * the canvas, with their size along the group's own axes.
 */
export function layoutGroupChildren(
  layout: ContainerLayout,
  groupTransform: ItemTransform,
  [top, right, bottom, left]: readonly [number, number, number, number],
  members: readonly LayoutMember[],
  scale: Point = { x: 1, y: 1 },
): { box: Size; moves: ReadonlyMap<string, { dx: number; dy: number }> } {
  const turn = radians(groupTransform.rotation)
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  const corners = boxCorners(groupTransform)
  // Two opposite corners give the centre wherever the anchor lies, since turning the box about its
  // anchor moves its centre too.
  const centre = { x: (corners[0].x + corners[2].x) / 2, y: (corners[0].y + corners[2].y) / 2 }
  // Undoes the group's turn first and its scale second, the reverse of toCanvas. With a rotation
  // of 90 and a scale of 1, a member 10 to the right of the centre gets x 0 and y -10.
  const inGroup = members.map((member): LayoutMember => {
    const [x, y] = [member.x - centre.x, member.y - centre.y]
    return {
      ...member,
      x: (x * cos + y * sin) / scale.x,
      y: (y * cos - x * sin) / scale.y,
      width: member.width / scale.x,
      height: member.height / scale.y,
    }
  })
  const { direction, sizing } = layout
  const container = { ...layout, kind: direction }
  // Pieces cut from one clip share a slot, so a split clip takes up room once. The order of slots
  // fixed here is also the order of the places below.
  const slots = orderLayoutSlots(direction, mergeClipPieceSlots(inGroup))
  const content = containerContentSize(container, slots)
  const old = { width: groupTransform.width / scale.x, height: groupTransform.height / scale.y }
  // A side that is not fixed follows its content: 200 of content with 10 padding left and 20 right
  // gives a width of 230.
  const keepsWidth = sizing === 'fixed' || sizing === 'fixed-width'
  const keepsHeight = sizing === 'fixed' || sizing === 'fixed-height'
  const box = {
    width: keepsWidth ? old.width : content.width + left + right,
    height: keepsHeight ? old.height : content.height + top + bottom,
  }
  // Padding wider than a fixed box would leave a negative room, so the room ends at 0.
  const inner = {
    width: Math.max(0, box.width - left - right),
    height: Math.max(0, box.height - top - bottom),
  }
  const toCanvas = ({ x, y }: Point) => ({
    dx: x * scale.x * cos - y * scale.y * sin,
    dy: x * scale.x * sin + y * scale.y * cos,
  })
  // The group's anchor stays, so its centre moves as the box grows.
  const { width, height, anchorX = width / 2, anchorY = height / 2 } = groupTransform
  // The centre moves by the share of the growth that lies off the anchor. A box that grows by 40
  // with its anchor on the left edge moves its centre (0.5 - 0) * 40 = 20 to the right; with the
  // anchor in the middle it stays. A side of 0 counts as anchored in the middle.
  const shift = toCanvas({
    x: (0.5 - (width > 0 ? anchorX / width : 0.5)) * (box.width - old.width),
    y: (0.5 - (height > 0 ? anchorY / height : 0.5)) * (box.height - old.height),
  })
  const places = placeInContainer(container, inner, slots)
  // Places count from the top left inside the padding, members from the centre of the box. With
  // left padding 10, a place at 0, a slot 50 wide and a box 200 wide, x is 10 + 0 + 25 - 100 =
  // -65.
  const moves = slots.flatMap((slot, at) => {
    const place = {
      x: left + places[at]!.x + slot.width / 2 - box.width / 2,
      y: top + places[at]!.y + slot.height / 2 - box.height / 2,
    }
    // Members of one slot may stand apart beforehand, so the distance is taken per member and they
    // end on the same centre. The shift is added because the place counts from the new centre, the
    // member from the old one.
    return slot.members.map((member) => {
      const { dx, dy } = toCanvas({ x: place.x - member.x, y: place.y - member.y })
      return [member.id, { dx: dx + shift.dx, dy: dy + shift.dy }] as const
    })
  })
  return { box, moves: new Map(moves) }
}

/** What calculations leave of a distance of 0. */
const STANDS_PX = 1e-6

/** Places a group's layers anew; locked ones and those that move by keys of their own stay. True when its box changed. */
export function applyGroupLayout(group: TimelineItem, frame: number): boolean {
  const layout = group.type === 'controller' ? group.groupStyle?.layout : undefined
  if (!layout || !editableItem(group.id)) return false
  const canvas = openTimelineCanvas()
  const resolver = openTransformResolver(frame, canvas)
  const world = worldTransformOf(group, resolver)
  const children = ItemsStore.getState().items.filter(
    (item) => item.transformParent?.parentItemId === group.id,
  )
  const members = children
    .filter((child) => editableItem(child.id) && !isPlacedByKeys(child))
    .flatMap((child): LayoutMember[] => {
      // Measured along the group's rotation, not the canvas axes, as layoutGroupChildren expects
      // widths and heights in that direction.
      const box = groupBoundingBox([worldTransformOf(child, resolver)], undefined, world.rotation)
      const { id, originId, from } = child
      return box
        ? [{ id, ...box, ...(originId && { piece: { clip: originId, from, to: itemEnd(child) } }) }]
        : []
    })
  // With nothing to lay out the group keeps its box instead of shrinking to its bare padding.
  if (members.length === 0) return false
  const own = group.transform ?? world
  // Padding is in the group's own pixels, the members in canvas pixels. A group 100 wide that
  // shows 200 wide has scale 2. The fallback to 1 catches a quotient of 0 or NaN, by which the
  // layout could not divide.
  const scale = { x: world.width / own.width || 1, y: world.height / own.height || 1 }
  const { box, moves } = layoutGroupChildren(
    layout,
    world,
    group.groupStyle?.padding ?? [0, 0, 0, 0],
    members,
    scale,
  )
  // The new box is compared with the group's own size, not the shown one, because the layout
  // already divided the scale out.
  const isResized =
    Math.abs(box.width - own.width) > STANDS_PX || Math.abs(box.height - own.height) > STANDS_PX
  const isInPlace = [...moves.values()].every(({ dx, dy }) => Math.hypot(dx, dy) < STANDS_PX)
  // Leaves before the history command, so laying out a group that already fits adds no step.
  if (!isResized && isInPlace) return false
  const resized = isResized ? { ...group, transform: resizeAboutAnchor(own, box) } : group
  // Puts the resized group in place of the stored one, so the parent's new pose is known before
  // anything is written.
  const getVersion = (id: string) => (id === group.id ? resized : ItemsStore.getState().itemById.get(id))
  const parentWorld = worldTransformOf(resized, openTransformResolver(frame, canvas, getVersion))
  // In a box of another size even those that stay need another binding.
  const bound = isResized ? children : children.filter(({ id }) => moves.has(id))
  // The child's pose comes from the old resolver and the parent's from the new one. A child
  // without a move gets 0, so its new binding holds it where it shows although the parent's box
  // has changed.
  const patches = bound.map((child): [string, ItemPatch] => {
    const { local, world: childWorld } = localAndWorldTransform(child, resolver)
    const { dx, dy } = moves.get(child.id) ?? { dx: 0, dy: 0 }
    const transformParent = bindTransformParent({
      childLocal: local,
      childWorld: { ...childWorld, x: childWorld.x + dx, y: childWorld.y + dy },
      parentItemId: group.id,
      parentWorld,
      parentReference3D: child.transformParent?.parentReference3D,
    })
    return [child.id, { transformParent }]
  })
  // Goes into the same command as the bindings: they were made for this box, and undoing one
  // without the other would displace the children.
  if (isResized) patches.push([group.id, { transform: resized.transform }])
  runHistoryCommand(
    'APPLY_GROUP_LAYOUT',
    () => ItemsStore.getState()._updateItemsTransformMap(new Map(), new Map(patches)),
    { groupId: group.id },
  )
  // Also false when layers moved inside an unchanged box, so it does not tell whether anything was
  // written.
  return isResized
}

/** One step; a layout places the layers at once. */
export function styleGroup({ id, from, blendMode }: TimelineItem, groupStyle: GroupStyle): void {
  HistoryStore.getState().group({ type: 'STYLE_GROUP', payload: { groupId: id } }, () => {
    // Only one picture can blend with what lies below.
    const losesBlending = !groupStyle.compositeAsOne && blendMode
    updateItem(id, { groupStyle, ...(losesBlending && { blendMode: undefined }) })
    // Looks the group up again, as the item passed in still carries the style from before the
    // update.
    if (groupStyle.layout) applyGroupLayout(lookUp(ItemsStore.getState().itemById, id), from)
  })
}

const TILE_LANES = ['x', 'y', 'width', 'height', 'rotation'] as const

/** Clips joined by transitions share a tile. */
export function bentoTiles(itemIds: readonly string[]): string[][] {
  const { transitionsByClipId } = indexTransitionsByClip(TransitionsStore.getState().transitions)
  return transitionChains(itemIds, transitionsByClipId)
}

/** Where the tiles go, by their first clips. */
export function planBentoLayout(
  tiles: readonly (readonly string[])[],
  canvas: Size,
  options: BentoOptions,
): ReturnType<typeof arrangeBento> {
  const { itemById } = ItemsStore.getState()
  const sized = tiles.map((ids) => {
    const id = firstOf(ids)
    const item = itemById.get(id)
    // A clip that is gone or has no size of its own is planned with the proportions of the canvas.
    const { width, height } = (item && getItemIntrinsicSize(item)) ?? canvas
    return { id, sourceWidth: width, sourceHeight: height }
  })
  return arrangeBento(sized, canvas, options)
}

/** Tiles clips over the canvas, without their transform keys. */
export function applyBentoLayout(
  itemIds: readonly string[],
  canvasWidth: number,
  canvasHeight: number,
  options: BentoOptions = {},
  groups: readonly (readonly string[])[] = [],
): void {
  // Locked clips, unknown ids and sound drop out here, and an id given twice counts once, so the
  // check below counts distinct clips.
  const clips = new Map(
    itemIds.flatMap((id) => {
      const item = editableItem(id)
      return item && item.type !== 'audio' ? [[id, item] as const] : []
    }),
  )
  if (clips.size < 2) return
  const chains = groups.length > 0 ? groups : bentoTiles([...clips.keys()])
  // Given groups may name clips that dropped out. With b locked, ['a', 'b'] becomes ['a'], and a
  // tile left empty goes, since firstOf needs an entry.
  const tiles = chains.map((ids) => ids.filter((id) => clips.has(id))).filter((ids) => ids.length > 0)
  const arranged = planBentoLayout(tiles, { width: canvasWidth, height: canvasHeight }, options)
  // The plan knows a tile by its first clip, so the clips of a joined chain look up the same entry
  // and get the same box.
  const transforms = new Map(
    tiles.flatMap((ids) => ids.map((id) => [id, lookUp(arranged, firstOf(ids))] as const)),
  )
  runHistoryCommand(
    'APPLY_BENTO_LAYOUT',
    () => {
      // Keys left in these lanes would go on overriding the box written below. Position and scale
      // can also be keyed as vectors, which have their own removal.
      const { _removeKeyframesForProperty, _removeVectorKeyframesForProperty } = KeyframesStore.getState()
      for (const id of clips.keys()) {
        for (const property of TILE_LANES) _removeKeyframesForProperty(id, property)
        _removeVectorKeyframesForProperty(id, 'position')
        _removeVectorKeyframesForProperty(id, 'scale')
      }
      ItemsStore.getState()._updateItemsTransformMap(transforms)
    },
    { count: clips.size },
  )
}

/**
 * Keys that belong to a group state do not count, so a layer keyed by states alone is still laid
 * out. Without an x or y lane the answer is false.
 */
function isPlacedByKeys(item: TimelineItem): boolean {
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  return ['x', 'y'].some((property) => {
    const lane = findKeyframeLane(keyframes, property)
    return lane?.keyframes.some((key) => !isStateKey(key)) ?? false
  })
}

/**
 * Stretching can carry the pivot along, so the difference is taken back: a pivot that went from x
 * 50 to 75 lowers x by 25. Width and height are set outright so that they match the layout's box
 * exactly.
 */
function resizeAboutAnchor(transform: ItemTransform, { width, height }: Size): ItemTransform {
  const growth = { x: width / transform.width || 1, y: height / transform.height || 1 }
  const resized = stretchBox(transform, growth)
  const [before, after] = [pivotOf(transform), pivotOf(resized)]
  return { ...resized, width, height, x: resized.x + before.x - after.x, y: resized.y + before.y - after.y }
}
