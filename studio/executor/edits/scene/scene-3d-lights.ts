/*
 * Adds and changes lights, sets material options on layers and changes the scene settings of a
 * timeline. Environment assets are checked by one shared function, and the type of a light is
 * settled by another before the command sees it. Refusals from the commands are thrown with a
 * pointer to the field, and successful light and material changes are noted in the scene record.
 */
import type { Scene3DOperation } from '@quobrix/agent-core/operations/scene-3d'
import { CompositionsStore } from '@/document/core/compositions-store'
import { addLight, type LightRequest, setLight } from '@/scene3d/commands/lights'
import { setMaterial } from '@/scene3d/commands/solids'
import { countLayers } from '../layers/layer-operations'
import type { FamiliesOf } from '../operation-family'
import { applySceneSettings } from './scene-3d'
import {
  noteKeyed,
  refuseScene,
  sceneAsset,
  sceneLayer,
  sceneLayers,
  unlessRefused,
} from './scene-3d-refusals'

/** How the main timeline is named among the compositions. */
const MAIN = 'main'

export const LIGHT_OPERATIONS: FamiliesOf<Scene3DOperation> = {
  add_light: {
    check: checkEnvironment,
    // Spot is only the word used in the sentence; apply passes an undefined type on to addLight
    // when neither a type nor an environment was given.
    describe: ({ name, ...light }) => `Add ${lightType(light) ?? 'spot'} light${name ? ` ${name}` : ''}`,
    apply({ type: _, at, durationFrames, ...light }, canvas, { scene }) {
      const change = { ...light, lightType: lightType(light) }
      // The empty pointer stands for the operation as a whole, since a refusal here need not
      // belong to one field.
      const { id } = unlessRefused(addLight({ change, canvas, at, durationInFrames: durationFrames }), '')
      scene.lightItemIds.push(id)
    },
  },
  set_light: {
    check(operation) {
      if (sceneLayer(operation.itemId, '/itemId').type !== 'light') refuseScene('not_a_light', '/itemId')
      checkEnvironment(operation)
    },
    describe: ({ itemId }) => `Change light ${itemId}`,
    apply({ type: _, itemId, ...light }, _canvas, { scene: record }) {
      const { id } = sceneLayer(itemId, '/itemId')
      // The type is worked out here as well, so giving an existing light an environment without a
      // type also asks for the environment type.
      const { keyed } = unlessRefused(setLight(id, { ...light, lightType: lightType(light) }), '/itemId')
      record.lightItemIds.push(id)
      noteKeyed(record, id, keyed)
    },
  },
  set_material: {
    check: ({ itemIds }) => void sceneLayers(itemIds),
    describe: ({ itemIds }) => `Set material options on ${countLayers(itemIds)}`,
    apply({ type: _, itemIds, ...material }, _canvas, { scene: record }) {
      const ids = sceneLayers(itemIds).map(({ id }) => id)
      const changed = setMaterial(ids, material)
      if ('refusal' in changed) {
        // ids has the order of itemIds, so the index of the refused layer is its place in the
        // argument.
        return refuseScene(changed.refusal, `/itemIds/${ids.indexOf(changed.itemId)}`)
      }
      for (const [id, keyed] of Object.entries(changed.keyed)) noteKeyed(record, id, keyed)
    },
  },
  set_scene: {
    check({ compositionId = MAIN, environment }) {
      checkEnvironment({ environment })
      // The main timeline is not looked up as a composition. Leaving compositionId out means the
      // same as naming it.
      if (compositionId === MAIN || CompositionsStore.getState().getComposition(compositionId)) return
      refuseScene('not_found', '/compositionId')
    },
    describe: ({ compositionId = MAIN }) =>
      `Set the shadow settings of ${compositionId === MAIN ? 'the main timeline' : `composition ${compositionId}`}`,
    apply({ type: _, compositionId = MAIN, ...settings }) {
      // The settings function takes null for the main timeline, so the name used in calls is
      // translated here.
      applySceneSettings(compositionId === MAIN ? null : compositionId, settings)
    },
  },
}

/**
 * An environment without an asset passes unchecked, as does a missing one; only a named asset must
 * be an environment.
 */
function checkEnvironment({ environment }: Pick<LightRequest, 'environment'>): void {
  const { assetId } = environment ?? {}
  if (assetId !== undefined) sceneAsset(assetId, '/environment/assetId', 'asset_not_environment')
}

/** Only an environment light keeps an environment. */
function lightType(light: Pick<LightRequest, 'lightType' | 'environment'>): LightRequest['lightType'] {
  // An explicit type wins. With only an environment given the answer is 'environment'; with
  // neither it is undefined.
  return light.lightType ?? (light.environment && 'environment')
}
