/*
 * Adds models and primitive shapes as layers, and changes their settings, materials and geometry.
 * New layers share one path, which gives each a track and an undo step. The setters look up an
 * editable layer, answer with a code when it does not fit, work out the new fields and write them
 * in one command. At the end they report the properties whose keys still win over the new values,
 * so that the caller can tell why a change may not show.
 */
import { THREE_D_CAPABLE } from '@quobrix/agent-core/catalogue/properties'
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import type { ModelSummary } from '@/assets/records'
import type { Vector3 } from '@/base/matrix4'
import { runHistoryCommand } from '@/document/core/history'
import type { StepName } from '@/document/core/history-labels'
import { ItemsStore } from '@/document/core/items-store'
import { createModelItem, modelClipDuration } from '@/document/core/new-clips'
import { defaultLayerDurationFrames } from '@/document/core/new-items'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { normalizeModelItem } from '@/document/load/feature-fields'
import type {
  Canvas,
  Extrusion,
  ItemTransform,
  MaterialOptions,
  ModelItem,
  ModelOptions,
  ModelSurface,
  PrimitiveShape,
  PrimitiveSource,
  TimelineItem,
} from '@/document/records'
import { modelAnchorFields, PRIMITIVE_LABELS, primitiveDepth } from '@/document/values/model-box'
import { editableItem } from '@/editing/keys/editable-item'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import type { RefusalCode } from '../records'
import { addSceneLayer, type NewLayerSpan } from './new-layer'
import { keyedAmong } from './scene-now'

type ModelPlacement = Parameters<typeof createModelItem>[2]
type PrimitiveFields = Partial<Omit<PrimitiveSource, 'kind'>>
/**
 * Either the keyed properties by layer, or the first layer that was refused and why.
 */
type KeyedById = { keyed: Record<string, string[]> } | { refusal: RefusalCode; itemId: string }

export interface ModelSettings extends Pick<ModelOptions, 'clip' | 'loop' | 'pivot'> {
  /** By the material's name; null takes the changes of one away. */
  materials?: Record<string, ModelSurface | null>
}

interface ModelMedia {
  id: string
  fileName: string
  model: ModelSummary
}

/**
 * Fields of a surface whose property has another name; the rest are looked up under their own.
 */
const SURFACE_PROPERTIES: Readonly<Record<string, string>> = {
  color: 'materialColor',
  emissive: 'emissiveColor',
}
const EXTRUSION_PROPERTIES = ['extrusionDepth', 'extrusionBevelDepth', 'holeBevelDepth']

/** Degrees; seen from the front, a box is a square. */
const THREE_SIDES_SHOWN: Vector3 = [-20, 30, 0]

export function addModel(
  request: NewLayerSpan & { asset: ModelMedia; placement: ModelPlacement; canvas: Canvas },
): TimelineItem {
  const { asset, placement, canvas, ...span } = request
  const model = { mediaId: asset.id, metadata: asset.model }
  // Decided here, since the shared path would otherwise let the layer run to the end of the
  // content.
  const durationInFrames = span.durationInFrames ?? modelClipDuration(model, placement, canvas.fps)
  // "Chair.GLB" becomes "Chair"; other endings stay in the label.
  const label = asset.fileName.replace(/\.(glb|gltf)$/i, '')
  return addSceneLayer('ADD_MODEL', { ...span, durationInFrames, label }, (base) =>
    createModelItem(base, model, placement, canvas),
  )
}

/** At the playhead, and selected; false for a medium that is no model. */
export function placeModel(mediaId: string): boolean {
  const media = getMediaMetadataById(mediaId)
  if (!media?.model) return false
  const { id, fileName, model } = media
  const at = Math.floor(PlaybackStore.getState().currentFrame)
  // No length is given, so the model's own clip duration applies.
  const item = addModel({ asset: { id, fileName, model }, placement: {}, canvas: openTimelineCanvas(), at })
  SelectionStore.getState().selectItems([item.id])
  return true
}

export function addPrimitive(
  request: NewLayerSpan & {
    shape: PrimitiveShape
    primitive?: PrimitiveFields
    size?: Vector3
    position?: Vector3
    orientation?: Vector3
    surface?: ModelSurface
    canvas: Canvas
  },
): TimelineItem {
  const { shape, primitive, size, position, orientation, surface, canvas, ...span } = request
  // The shape comes last, so that it wins over one inside the other fields.
  const source: PrimitiveSource = { kind: 'primitive', ...primitive, shape }
  // Without a size the front is a square of a third of the canvas height: 360 on a canvas of 1080.
  const side = Math.round(canvas.height / 3)
  const [width, height, depth] = size ?? [side, side, primitiveDepth(source, { width: side, height: side })]
  const [x, y, z] = position ?? [0, 0, 0]
  const [orientationX, orientationY, orientationZ] = orientation ?? [0, 0, 0]
  // A surface whose fields are all undefined counts as none, and the layer gets no model options.
  const hasSurface = surface && Object.values(surface).some((value) => value !== undefined)
  return addSceneLayer('ADD_PRIMITIVE', { ...span, label: PRIMITIVE_LABELS[shape] }, (base) => {
    // A z or an angle of 0 leaves no field behind, because spreading 0 adds nothing. The other
    // transform values are written even when they are 0.
    const item: ModelItem = {
      ...base,
      type: 'model',
      threeD: true,
      source,
      ...(hasSurface && { model: { surface } }),
      transform: {
        x,
        y,
        width,
        height,
        depth,
        rotation: 0,
        opacity: 1,
        ...(z && { z }),
        ...(orientationX && { orientationX }),
        ...(orientationY && { orientationY }),
        ...(orientationZ && { orientationZ }),
      },
    }
    // When normalizing gives nothing back, the layer is used as it was built.
    return normalizeModelItem(item) ?? item
  })
}

/** At the playhead, as long as other new layers, and selected. */
export function addPrimitiveLayer(shape: PrimitiveShape): void {
  const canvas = openTimelineCanvas()
  // A plane keeps facing the front; the other shapes are turned to show their depth.
  const item = addPrimitive({
    shape,
    canvas,
    durationInFrames: defaultLayerDurationFrames(canvas.fps),
    at: Math.floor(PlaybackStore.getState().currentFrame),
    ...(shape !== 'plane' && { orientation: THREE_SIDES_SHOWN }),
  })
  SelectionStore.getState().selectItems([item.id])
}

/** With a new pivot give the summary, or the layer jumps. */
export function setModelSettings(
  itemId: string,
  settings: ModelSettings,
  model?: ModelSummary,
): { keyed: string[] } | RefusalCode {
  const item = editableItem(itemId)
  // A layer of another type gets the same answer as a missing one.
  if (item?.type !== 'model') return 'not_found'
  const next = applyModelChanges(item, settings, model)
  runHistoryCommand(
    'SET_MODEL',
    () => ItemsStore.getState()._updateItem(itemId, { model: next.model, transform: next.transform }),
    { itemId },
  )
  // Keys of a material go by names such as "modelMaterial:Wood:color". A material set to null has
  // no fields, so it adds no names.
  const properties = Object.entries(settings.materials ?? {}).flatMap(([name, surface]) =>
    Object.keys(surface ?? {}).map((field) => `modelMaterial:${name}:${field}`),
  )
  return { keyed: keyedAmong(itemId, properties) }
}

/**
 * Works out the changed item without writing it; the model options are a copy, so the delete below
 * does not touch the stored ones.
 */
function applyModelChanges(
  item: ModelItem,
  { materials, ...settings }: ModelSettings,
  summary?: ModelSummary,
): ModelItem {
  const model: ModelOptions = { ...item.model, ...withoutGaps(settings) }
  if (materials) {
    // Goes through the old and new names together. With Wood and Steel held, a color for Wood and
    // null for Steel, Wood keeps its other fields and takes the color, while Steel drops out.
    const merged = Object.entries({ ...model.materials, ...materials }).flatMap(([name, surface]) =>
      surface ? [[name, { ...model.materials?.[name], ...surface }]] : [],
    )
    if (merged.length > 0) model.materials = Object.fromEntries(merged)
    else delete model.materials
  }
  const { pivot } = settings
  // The anchor can be worked out only from the bounds in the summary. Without them the new pivot
  // is still kept in the options, but the transform stays as it is.
  if (!pivot || !summary || !item.transform) return { ...item, model }
  // The old anchor is taken out first, so that nothing of it is left beside the fields of the new
  // one.
  const { anchorX: _x, anchorY: _y, ...transform } = item.transform
  // A missing depth is taken from the height, and a missing width or height counts as 1.
  const { width = 1, height = 1, depth = height } = transform
  const anchor = modelAnchorFields(summary.bounds, { width, height, depth }, pivot)
  return { ...item, model, transform: { ...transform, ...anchor } }
}

export function setPrimitive(
  itemId: string,
  { primitive = {}, surface = {} }: { primitive?: PrimitiveFields; surface?: ModelSurface },
): { keyed: string[] } | RefusalCode {
  const item = editableItem(itemId)
  if (!item) return 'not_found'
  if (item.type !== 'model' || item.source.kind !== 'primitive') return 'not_a_primitive'
  const source: PrimitiveSource = { ...item.source, ...primitive }
  // A new shape brings its own depth; with the same shape the present one stays, also when it was
  // set by hand.
  const depth = source.shape === item.source.shape ? undefined : primitiveDepth(source, item.transform!)
  // A field given as undefined overwrites the held one and is then filtered out, which is how a
  // caller clears it.
  const merged = Object.entries({ ...item.model?.surface, ...surface }).filter(
    ([, value]) => value !== undefined,
  )
  // The old surface is split off, since spreading the rest would otherwise bring it back when no
  // field is left.
  const { surface: _surface, ...others } = item.model ?? {}
  const model = { ...others, ...(merged.length > 0 && { surface: Object.fromEntries(merged) }) }
  const transform: ItemTransform = { ...item.transform!, ...(depth !== undefined && { depth }) }
  runHistoryCommand(
    'SET_PRIMITIVE',
    () =>
      ItemsStore.getState()._updateItem(itemId, {
        source,
        transform,
        model: Object.keys(model).length > 0 ? model : undefined,
      }),
    { itemId },
  )
  const changed = Object.keys(surface).map((field) => SURFACE_PROPERTIES[field] ?? field)
  // Depth is named only when the shape has changed it, as keys on it would hide the new value.
  return { keyed: keyedAmong(itemId, [...changed, ...(depth === undefined ? [] : ['depth'])]) }
}

export function setMaterial(itemIds: readonly string[], material: Partial<MaterialOptions>): KeyedById {
  const given = withoutGaps(material)
  return setMany('SET_MATERIAL', itemIds, {
    refuse: (item) => (THREE_D_CAPABLE.includes(item.type) ? null : 'not_3d_capable'),
    // The given fields lie over those the layer has; the others stay.
    patch: (item) => ({ material: { ...item.material, ...given } }),
    properties: Object.keys(given),
  })
}

/** Text and shapes with a depth of their own; a null extrusion makes them flat again. */
export function setGeometry(
  itemIds: readonly string[],
  { extrusion, perCharacter3D }: { extrusion?: Partial<Extrusion> | null; perCharacter3D?: boolean },
):
  | ({ keyed: Record<string, string[]> } & { madeThreeD: string[] })
  | { refusal: RefusalCode; itemId: string } {
  // Must be read before the write, which turns these layers 3D. When a layer is refused, the list
  // is not used.
  const flat = itemIds.filter((id) => !ItemsStore.getState().itemById.get(id)?.threeD)
  // Taking the extrusion away does not clear threeD: the layer loses its depth but stays in the
  // scene.
  const becomes3D = Boolean(extrusion || perCharacter3D)
  const result = setMany('SET_GEOMETRY', itemIds, {
    refuse(item) {
      if (item.type !== 'text' && item.type !== 'shape') return 'extrusion_unsupported_layer'
      // The test is for undefined, so that even false is refused for a shape.
      return perCharacter3D !== undefined && item.type !== 'text' ? 'per_character_needs_text' : null
    },
    // The given extrusion wins over the held one, and a depth of 0 fills in when neither has one.
    // Null and false are both stored as undefined, not as values of their own.
    patch: (item) => ({
      ...(extrusion !== undefined && {
        extrusion: extrusion ? { depth: 0, ...item.extrusion, ...extrusion } : undefined,
      }),
      ...(perCharacter3D !== undefined && { perCharacter3D: perCharacter3D || undefined }),
      ...(becomes3D && { threeD: true }),
    }),
    properties: EXTRUSION_PROPERTIES,
  })
  return 'refusal' in result ? result : { ...result, madeThreeD: becomes3D ? flat : [] }
}

/** All of them or none, as one undo step. */
function setMany(
  command: StepName,
  itemIds: readonly string[],
  change: {
    refuse(item: TimelineItem): RefusalCode | null
    patch(item: TimelineItem): Partial<TimelineItem>
    properties: readonly string[]
  },
): KeyedById {
  // All layers are checked before the first write. If the third of five is refused, its id comes
  // back and the first two are unchanged.
  const items: TimelineItem[] = []
  for (const itemId of itemIds) {
    const item = editableItem(itemId)
    const refusal = item ? change.refuse(item) : 'not_found'
    if (!item || refusal) return { refusal: refusal ?? 'not_found', itemId }
    items.push(item)
  }
  runHistoryCommand(
    command,
    () => ItemsStore.getState()._updateItems(items.map((item) => [item.id, change.patch(item)])),
    { itemIds },
  )
  // Layers without keys on these properties are left out: if just b of a and b has some, the
  // answer holds b alone.
  const keyed = itemIds.map((id) => [id, keyedAmong(id, change.properties)] as const)
  return { keyed: Object.fromEntries(keyed.filter(([, properties]) => properties.length > 0)) }
}
