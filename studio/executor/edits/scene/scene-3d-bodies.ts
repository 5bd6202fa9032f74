/*
 * Carries out the operations that add or change models, primitives and the depth of text and
 * shapes, by handing them to the solids commands. A check looks up the named layers and assets and
 * throws a refusal when something does not fit; apply looks layers up again, so it does not lean
 * on results kept from the check. Both halves of set_model go through modelParts and so refuse
 * alike. What a command changed is written into the scene record handed to apply, together with
 * properties whose keyframes still win.
 */
import type { Scene3DOperation } from '@quobrix/agent-core/operations/scene-3d'
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { ItemsStore } from '@/document/core/items-store'
import type { ModelItem, ModelSurface } from '@/document/records'
import {
  addModel,
  addPrimitive,
  type ModelSettings,
  setGeometry,
  setModelSettings,
  setPrimitive,
} from '@/scene3d/commands/solids'
import { modelSummaryOf } from '@/scene3d/placement/model-summaries'
import { getMediaMetadataById } from '@/storage/library/media-lookup'
import { clipName } from '../edit-targets'
import { countLayers } from '../layers/layer-operations'
import type { FamiliesOf } from '../operation-family'
import {
  checkKnownName,
  noteKeyed,
  refuseScene,
  sceneAsset,
  sceneLayer,
  sceneLayers,
  unlessRefused,
} from './scene-3d-refusals'

/**
 * Picks the one member of the operation union with this type, so the fields destructured below are
 * checked against it.
 */
type Operation<Type extends Scene3DOperation['type']> = Extract<Scene3DOperation, { type: Type }>
type SetModel = Operation<'set_model'>

/** Models, primitives, and text and shapes with a depth. */
export const BODY_OPERATIONS: FamiliesOf<Scene3DOperation> = {
  add_model: {
    // The asset is resolved first, so a wrong asset is refused at /assetId before the animation
    // name is looked at.
    check({ assetId, clip }) {
      const clips = modelAsset(assetId).model.animations.map(({ name }) => name)
      if (clip !== undefined) checkKnownName(clip, clips, 'clip_not_found', '/clip')
    },
    describe: ({ assetId, name }) =>
      `Add the model ${outsideText(name ?? getMediaMetadataById(assetId)?.fileName ?? assetId)}`,
    // Everything not picked out by name travels in placement, the optional clip included. A new
    // field of the operation would therefore reach addModel there without a change here.
    apply({ type: _, assetId, at, durationFrames, name, ...placement }, canvas, { scene }) {
      const asset = modelAsset(assetId)
      const { id } = addModel({ asset, placement, canvas, at, durationInFrames: durationFrames, name })
      scene.modelItemIds.push(id)
    },
  },
  set_model: {
    // Run for its refusals alone; void drops the parts, which apply works out again.
    check: (operation) => void modelParts(operation),
    describe: ({ itemId }) => `Change the model ${clipName(itemId)}`,
    apply(operation, _canvas, { scene: record }) {
      const { item, settings, shape, surface } = modelParts(operation)
      // Shape and surface go to one command, pivot, materials, clip and loop to another. A
      // primitive given both a size and a pivot runs through both blocks, and its id then lands in
      // both lists of the record.
      if (shape || surface) {
        const change = { primitive: shape, surface: surface && storedSurface(surface) }
        noteKeyed(record, item.id, unlessRefused(setPrimitive(item.id, change), '/itemId').keyed)
        record.primitiveItemIds.push(item.id)
      }
      // Undefined when no setting was given, so a change of shape alone does not also count as a
      // change of model settings.
      if (!settings) return
      const result = setModelSettings(item.id, settings, modelSummaryOf(item))
      noteKeyed(record, item.id, unlessRefused(result, '/itemId').keyed)
      record.modelItemIds.push(item.id)
    },
  },
  add_primitive: {
    check: ({ textureAssetId }) => checkTexture(textureAssetId, '/textureAssetId'),
    describe: ({ shape, name }) => `Add a ${shape}${name ? ` ${name}` : ''}`,
    apply(operation, canvas, { scene }) {
      // The two destructurings sort the flat operation: placement first, then the four fields that
      // only shape the body. What is left over counts as surface, so a new field that is not a
      // surface field must be picked out here.
      const { type: _, shape, size, position, orientation, at, durationFrames, name, ...look } = operation
      const { cornerRadius, segments, topRadius, tube, ...surface } = look
      const { id } = addPrimitive({
        shape,
        size,
        position,
        orientation,
        canvas,
        at,
        durationInFrames: durationFrames,
        name,
        primitive: givenFields({ cornerRadius, segments, topRadius, tube }),
        surface: storedSurface(surface),
      })
      scene.primitiveItemIds.push(id)
    },
  },
  set_geometry: {
    check({ itemIds, perCharacter3D }) {
      // The position in itemIds becomes the pointer: with a text at 0 and a video at 1, the
      // refusal points to /itemIds/1. The type is tested whatever the extrusion is, so flattening
      // with null is refused for other layers too.
      for (const [index, { type }] of sceneLayers(itemIds).entries()) {
        const pointer = `/itemIds/${index}`
        if (type !== 'text' && type !== 'shape') refuseScene('extrusion_unsupported_layer', pointer)
        if (perCharacter3D !== undefined && type !== 'text') refuseScene('per_character_needs_text', pointer)
      }
    },
    describe: ({ itemIds, extrusion }) =>
      extrusion === null
        ? `Make ${countLayers(itemIds)} flat again`
        : `Set the 3D geometry of ${countLayers(itemIds)}`,
    apply({ itemIds, extrusion, perCharacter3D }, _canvas, { scene: record }) {
      const ids = sceneLayers(itemIds).map(({ id }) => id)
      const changed = setGeometry(ids, { extrusion, perCharacter3D })
      if ('refusal' in changed) {
        // The command names the refused layer by id. Since ids keeps the order of itemIds, its
        // index there is also the place in the call's argument.
        return refuseScene(changed.refusal, `/itemIds/${ids.indexOf(changed.itemId)}`)
      }
      record.madeThreeD.push(...changed.madeThreeD)
      for (const [id, keyed] of Object.entries(changed.keyed)) noteKeyed(record, id, keyed)
    },
  },
}

/** What the operation changes of a model with a file, and what of a primitive; it refuses what does not fit. */
function modelParts(operation: SetModel) {
  // The rest, shape, is whatever is not named here and is treated as belonging to primitives. A
  // new setting for models with a file has to be named here, or it would be refused for them as
  // not_a_primitive.
  const { type: _, itemId, surface, materials, pivot, clip, loop, ...shape } = operation
  const item = sceneLayer(itemId, '/itemId')
  if (item.type !== 'model') return refuseScene('not_a_model', '/itemId')
  const isPrimitive = item.source.kind === 'primitive'
  // Undefined rather than an empty object when no such field was given; an empty object is truthy
  // and would make the next test refuse a plain model.
  const primitive = givenFields(shape)
  if ((primitive || surface) && !isPrimitive) refuseScene('not_a_primitive', '/itemId')
  if ((materials || clip || loop) && isPrimitive) refuseScene('not_a_model', '/itemId')
  // A null texture clears the field and names no asset, so it is turned into undefined, which
  // checkTexture skips.
  checkTexture(surface?.textureAssetId ?? undefined, '/surface/textureAssetId')
  checkModelNames(item, { materials, clip })
  // Pivot is absent from both refusals above, so it is accepted for primitives and for models with
  // a file.
  const settings = givenFields({ pivot, clip, loop, materials: materials && storedMaterials(materials) })
  return { item, settings: settings as ModelSettings | undefined, shape: primitive, surface }
}

/**
 * Checks names against the model's summary. Without a summary there is no list to compare with, so
 * animation and material names pass, while baseColorFrom is still checked.
 */
function checkModelNames(item: ModelItem, { materials, clip }: Pick<SetModel, 'materials' | 'clip'>): void {
  const model = modelSummaryOf(item)
  const clips = model?.animations.map(({ name }) => name)
  if (clip !== undefined && clips) checkKnownName(clip, clips, 'clip_not_found', '/clip')
  for (const [name, look] of Object.entries(materials ?? {})) {
    // Escapes the name for a JSON pointer, the tilde first: a/b becomes a~1b. In the other order
    // the new tilde would be escaped again, giving a~01b, which reads back as a different name.
    const pointer = `/materials/${name.replaceAll('~', '~0').replaceAll('/', '~1')}`
    const screen = look?.baseColorFrom
    // An id that is not in the store gives undefined here and is refused just like a layer of
    // another type.
    if (screen !== undefined && ItemsStore.getState().itemById.get(screen)?.type !== 'composition') {
      refuseScene('screen_not_composition', `${pointer}/baseColorFrom`)
    }
    if (model) checkKnownName(name, model.materials, 'material_not_found', pointer)
  }
}

function checkTexture(assetId: string | undefined, pointer: string): void {
  if (assetId !== undefined) sceneAsset(assetId, pointer, 'asset_not_image')
}

/**
 * Renames baseColor to color and keeps the other fields: { baseColor: 'red', baseColorFrom: 'c1' }
 * becomes { baseColorFrom: 'c1', color: 'red' }. A material given as null stays null, and one
 * without baseColor gets no color key at all.
 */
function storedMaterials(materials: NonNullable<SetModel['materials']>): ModelSettings['materials'] {
  const stored = Object.entries(materials).map(([name, look]) => {
    if (!look) return [name, null] as const
    const { baseColor, ...surface } = look
    return [name, { ...surface, ...(baseColor && { color: baseColor }) }] as const
  })
  return Object.fromEntries(stored)
}

/** A null clears its field. */
function storedSurface({ textureAssetId, ...surface }: NonNullable<SetModel['surface']>): ModelSurface {
  const given = givenFields({ ...surface, textureMediaId: textureAssetId }) ?? {}
  // A null that comes through ends as a key that is present with the value undefined, which
  // differs from an absent key when objects are spread. Zero and false are kept, as ?? replaces
  // only null and undefined.
  return Object.fromEntries(Object.entries(given).map(([field, value]) => [field, value ?? undefined]))
}

/**
 * Answers undefined when nothing is left, so callers can ask with a plain truth test whether any
 * field was given.
 */
function givenFields<Fields extends object>(fields: Fields): Fields | undefined {
  const given = withoutGaps(fields)
  return Object.keys(given).length > 0 ? given : undefined
}

/**
 * The assertion on model holds because sceneAsset, asked with asset_not_model, returns only assets
 * whose model is defined.
 */
function modelAsset(assetId: string) {
  const { id, fileName, model } = sceneAsset(assetId, '/assetId', 'asset_not_model')
  return { id, fileName, model: model! }
}
