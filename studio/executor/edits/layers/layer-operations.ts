/*
 * Defines the edit operations that set fields on layers: switches, masks, track mattes, graphic
 * fills and canvas constraints. For each one, check rejects layers of the wrong type and
 * references that cannot work, describe words the change, and apply converts the request to its
 * stored form and passes it to a setter. In requests that refer to another item, null removes the
 * reference and becomes undefined on the way to the setter. A matte needs the deepest check,
 * because a layer must not end up showing through a picture that contains it.
 */
import { VISUAL } from '@quobrix/agent-core/catalogue/properties'
import type { LayerMask } from '@quobrix/agent-core/fields'
import type { EditOperation } from '@quobrix/agent-core/operations/timeline'
import { counted } from '@quobrix/agent-core/wording/counted'
import { newId } from '@/base/ids'
import { enclosingGroup, isGroupController } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { matteSourceKey } from '@/document/core/matte-sources'
import type { Constraints, ItemType, Mask, PathVertex, TimelineItem } from '@/document/records'
import {
  setConstraints,
  setHtmlPaint,
  setLayerSwitches,
  setMasks,
  setTrackMatte,
} from '@/editing/structure/layer-fields'
import { ellipsePath, rectanglePath } from '@/render/shapes/shape-geometry'
import { findClip, findEditableClips } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { clipName, drawsPicture, editableClip } from '../edit-targets'
import type { FamiliesOf } from '../operation-family'
import { drawsNothing } from './layer-kinds'

type Operation<Type extends EditOperation['type']> = Extract<EditOperation, { type: Type }>

/**
 * Nulls can be turned in 3D too, but they share the controller type with groups, so checkSwitches
 * tests them by controllerKind instead.
 */
const TURNED_IN_3D: ReadonlySet<ItemType> = new Set([
  'video',
  'image',
  'text',
  'shape',
  'graphic',
  'lottie',
  'composition',
])

/**
 * The keys are the operation's own field names, and describe walks them in this order. A switch
 * without an entry here would be applied but left out of the description.
 */
const SWITCH_NAMES = {
  threeD: '3D',
  motionBlur: 'motion blur',
  collapseTransformations: 'collapse transformations',
} as const

export const LAYER_OPERATIONS: FamiliesOf<EditOperation> = {
  set_layer_switches: {
    check: checkSwitches,
    describe({ itemIds, ...switches }) {
      const turned = Object.entries(SWITCH_NAMES).flatMap(([field, name]) => {
        const isOn = switches[field as keyof typeof SWITCH_NAMES]
        // Undefined means the switch was not requested, while false is a request: threeD true with
        // motionBlur false reads "3D on, motion blur off".
        return isOn === undefined ? [] : `${name} ${isOn ? 'on' : 'off'}`
      })
      return `Turn ${turned.join(', ')} for ${countLayers(itemIds)}`
    },
    // The type is taken out so that only switch fields reach the setter.
    apply({ type: _, itemIds, ...switches }) {
      setLayerSwitches(idsOf(itemIds), switches)
    },
  },
  set_masks: {
    check({ itemId }) {
      if (!VISUAL.includes(editableClip(itemId).type)) refuseInvalid('Masks apply to visual layers.')
    },
    describe: ({ itemId, masks: { length } }) =>
      length === 0
        ? `Remove the masks from ${clipName(itemId)}`
        : `Set ${length} masks on ${clipName(itemId)}`,
    // The list is passed on whole, and each mask gets a new id every time, so ids from an earlier
    // set_masks do not carry over.
    apply: ({ itemId, masks }) => void setMasks(editableClip(itemId).id, masks.map(storedMask)),
  },
  set_track_matte: {
    check: checkMatte,
    describe: ({ itemIds, matteItemId, mode }) =>
      matteItemId === null
        ? `Show ${countLayers(itemIds)} whole again`
        : `Show ${countLayers(itemIds)} through ${clipName(matteItemId)} (${mode})`,
    apply({ itemIds, matteItemId, mode }) {
      const matte = matteItemId === null ? undefined : { itemId: findClip(matteItemId).id, mode }
      setTrackMatte(idsOf(itemIds), matte)
    },
  },
  set_html_paint: {
    check: checkPaint,
    describe: ({ itemIds, graphicItemId }) =>
      graphicItemId === null
        ? `Paint ${countLayers(itemIds)} with their own fill again`
        : `Fill ${countLayers(itemIds)} with ${clipName(graphicItemId)}'s live frame`,
    apply({ itemIds, graphicItemId }) {
      const paint = graphicItemId === null ? undefined : { itemId: findClip(graphicItemId).id }
      for (const id of idsOf(itemIds)) setHtmlPaint(id, paint)
    },
  },
  set_constraints: {
    check({ itemIds, horizontal, vertical }) {
      const layers = findEditableClips(itemIds, { compound: true })
      if (horizontal === undefined && vertical === undefined) {
        refuseInvalid('Specify a horizontal or vertical constraint.')
      }
      // A single layer that draws nothing or has a parent refuses the request for all of them.
      if (layers.every((layer) => !drawsNothing(layer) && !layer.transformParent?.parentItemId)) return
      refuseInvalid('Constraints apply to top-level visual layers: layers with a parent move along with it.')
    },
    describe: ({ itemIds }) => `Set how ${countLayers(itemIds)} follow a resized canvas`,
    apply({ itemIds, horizontal, vertical }) {
      for (const { id, constraints } of findEditableClips(itemIds, { compound: true })) {
        // Each layer starts from a copy of its own constraints, so an axis left out of the request
        // stays as it was, even where the layers differ. Null clears an axis: horizontal null on a
        // layer with horizontal right and a vertical value leaves only the vertical one in force.
        const next: Constraints = { ...constraints }
        if (horizontal !== undefined) next.horizontal = horizontal ?? undefined
        if (vertical !== undefined) next.vertical = vertical ?? undefined
        setConstraints([id], next)
      }
    },
  },
}

/**
 * Only undefined skips a test, so turning a switch off demands the same layer types as turning it
 * on. Every layer has to qualify for every requested switch.
 */
function checkSwitches({
  itemIds,
  threeD,
  motionBlur,
  collapseTransformations,
}: Operation<'set_layer_switches'>): void {
  const layers = findEditableClips(itemIds, { compound: true })
  const takes3D = (item: TimelineItem) =>
    TURNED_IN_3D.has(item.type) || (item.type === 'controller' && item.controllerKind === 'null')
  if (threeD !== undefined && !layers.every(takes3D)) {
    refuseInvalid('3D applies to video, image, text, shape, graphic, Lottie, compound clips and nulls.')
  }
  if (motionBlur !== undefined && !layers.every(drawsPicture)) {
    refuseInvalid('Motion blur applies to visual layers and groups drawn as one.')
  }
  if (collapseTransformations === undefined || layers.every(({ type }) => type === 'composition')) return
  refuseInvalid('Collapse transformations applies to compound clips only.')
}

function checkMatte({ itemIds, matteItemId }: Operation<'set_track_matte'>): void {
  const layers = findEditableClips(itemIds, { compound: true })
  if (layers.some(drawsNothing)) refuseInvalid('Only visual layers show through a track matte.')
  // Removing a matte needs no further checks, since the rest concern the matte itself.
  if (matteItemId === null) return
  const matte = findClip(matteItemId)
  if (drawsNothing(matte)) refuseInvalid('A track matte must be a visual layer.')
  if (layers.includes(matte)) refuseInvalid('A layer cannot be its own matte.')
  // A controller has a picture only through its group style, and any one of these three is enough.
  // Without a group style all three are undefined and the matte is refused.
  const { fillColor, strokeColor, compositeAsOne } = matte.groupStyle ?? {}
  if (matte.type === 'controller' && !fillColor && !strokeColor && !compositeAsOne) {
    refuseInvalid(
      `${matteItemId} draws nothing (a null, or a group with no fill or outline that does not composite its layers as one).`,
    )
  }
  const shown = layersShownBy(matte)
  for (const layer of layers) {
    const { id } = layer
    // Compares source keys rather than ids, because clips cut from one original have different ids
    // but stand for the same source.
    if (matteSourceKey(layer) === matteSourceKey(matte)) {
      refuseInvalid(`${matte.id} is a piece of the same clip as ${id}, so it cannot be its matte.`)
    }
    // If hand sits under arm inside a group composited as one, the set for that group holds both
    // arm and hand, so neither can show through the group.
    if (shown.has(id)) {
      refuseInvalid(
        `${matte.id} leads back to ${id}: it shows through ${id} or draws it as one of its layers, so ${id} cannot show through it.`,
      )
    }
  }
}

/** The layers that a picture is made of: its own matte, the layers of a group, and theirs. */
function layersShownBy(layer: TimelineItem): Set<string> {
  // Walks outward from the layer with a list of items still to open. An item enters that list only
  // when it is first added to the set, so the walk ends even where references form a loop. The
  // starting layer is in the result only if something leads back to it.
  const { items, itemById } = ItemsStore.getState()
  const shown = new Set<string>()
  const open = [layer]
  for (let next = open.pop(); next; next = open.pop()) {
    const { id, trackMatte } = next
    // A group that is not composited as one contributes no inner layers; only its own matte is
    // followed.
    const inner = next.groupStyle?.compositeAsOne
      ? items.filter((item) => enclosingGroup(item, itemById, (group) => group.id === id))
      : []
    for (const found of [itemById.get(trackMatte?.itemId ?? ''), ...inner]) {
      if (!found || shown.has(found.id)) continue
      shown.add(found.id)
      open.push(found)
    }
  }
  return shown
}

function checkPaint({ itemIds, graphicItemId }: Operation<'set_html_paint'>): void {
  const layers = findEditableClips(itemIds, { compound: true })
  // A shape counts as filled unless pathClosed is explicitly false, so shapes without that field
  // qualify.
  const isFilled = (item: TimelineItem) =>
    isGroupController(item) || (item.type === 'shape' && item.pathClosed !== false)
  const bare = layers.find((item) => !isFilled(item))
  if (bare) refuseInvalid(`${bare.id} has no fill to paint: choose shapes with an inside, or groups.`)
  // The fill test above also applies when the paint is being removed.
  if (graphicItemId === null) return
  const graphic = findClip(graphicItemId)
  if (layers.includes(graphic)) refuseInvalid('A graphic cannot paint itself.')
  if (graphic.type === 'graphic') return
  refuseInvalid(`${graphicItemId} is not a graphic clip. Read list_clips for graphic IDs.`)
}

function storedMask({ path, ...mask }: LayerMask): Mask {
  // The path comes last because it is the one field that changes form; the rest of the mask is
  // stored as given.
  return { id: newId(), ...mask, path: maskVertices(path) }
}

/** In shares of the layer's box. */
function maskVertices(path: LayerMask['path']): PathVertex[] {
  if (path.shape === 'path') return path.vertices
  const { vertices } = path.shape === 'ellipse' ? ellipsePath(path) : rectanglePath(path, [0, 0, 0, 0])
  // The shape functions do not include the mask's offset, so it is added here: with x 0.25, a
  // vertex at 0.1 moves to 0.35. Only positions shift, and the other vertex fields stay as they
  // are. Free paths returned above get no offset.
  return vertices.map(({ position: [x, y], ...vertex }) => ({
    ...vertex,
    position: [x + path.x, y + path.y],
  }))
}

/**
 * Goes through findEditableClips instead of returning the request, so the setters receive ids of
 * clips that were found.
 */
function idsOf(itemIds: readonly string[]): string[] {
  return findEditableClips(itemIds, { compound: true }).map(({ id }) => id)
}

export function countLayers({ length }: readonly string[]): string {
  return counted(length, 'layer')
}
