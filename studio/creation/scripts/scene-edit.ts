/*
 * Holds the steps between a compiled scene and the project: wrapping it in a recipe, checking its
 * settings and edits, and committing it. Wrapping only returns a new scene and has to come before
 * the commit. The commit checks the edits and the motion first, and then places layers and 3D
 * settings inside one agent edit, whose receipt says what was made.
 */
import {
  type GraphicControl,
  type GraphicValues,
  resolveGraphicValues,
} from '@quobrix/agent-core/graphics/controls'
import type { SafeArea, VideoKind } from '@quobrix/agent-core/records'
import { newId } from '@/base/ids'
import { wrapRecipeInController } from '@/document/compositions/recipes'
import { contentEndFrame } from '@/document/core/open-timeline'
import type { Canvas } from '@/document/records'
import { type AgentEditResult, runAgentEdit } from '@/executor/core/edit-transaction'
import { refuseInvalid } from '@/executor/core/errors'
import { checkPropertyEdits } from '@/executor/edits/properties'
import { applySceneSettings } from '@/executor/edits/scene/scene-3d'
import type { ScriptReceiptData, ScriptScene } from '@/executor/records'
import { checkScriptScene } from '@/executor/review/script-scenes'
import { applyScriptScene } from './place-scene'

/**
 * What the wrapping layer keeps so that the script can be run again: its source, with the values
 * and safe area it ran with.
 */
export interface SceneRecipe {
  name: string
  values?: GraphicValues
  source: string
  safeArea?: SafeArea
}

/**
 * The node name of the layer that keeps the recipe; commitScene takes it out of the receipt's item
 * ids.
 */
const RECIPE_NODE = '_recipe'

export const EMPTY_RECIPE = 'The script made no layers, so the group would be empty.'

/** The scene under a layer that keeps its script, and that layer's id. */
export function wrapSceneInRecipe(
  scene: ScriptScene,
  { values = {}, ...recipe }: SceneRecipe,
  canvas: Canvas,
): { scene: ScriptScene; recipeId: string } {
  if (scene.layers.length === 0) refuseInvalid(EMPTY_RECIPE)
  // Called only because it throws on a value that does not fit. The result is dropped, and the
  // recipe keeps the values as they were given.
  resolveSettings(scene.controls, values)
  const recipeId = newId()
  const made = { layers: scene.layers, itemIds: layerIdsByNode(scene), controls: scene.controls }
  // The wrapped fields are spread last so that they replace the scene's own, while everything else
  // in the scene carries over.
  return {
    scene: { ...scene, ...wrapRecipeInController(made, { ...recipe, values }, canvas, recipeId) },
    recipeId,
  }
}

/** A value for every setting; throws with what they take when one does not fit. */
export function resolveSettings(controls: readonly GraphicControl[], values: GraphicValues): GraphicValues {
  try {
    return resolveGraphicValues(controls, values)
  } catch (error) {
    // Rewords the error with what each setting takes, such as “size (0 to 100)” for a number or
    // “side (left, right)” for an enum. Other kinds show just their kind.
    const settings = controls.map((control) => {
      const { id, kind } = control
      if (kind === 'number') return `${id} (${control.min} to ${control.max})`
      return `${id} (${kind === 'enum' ? control.options.join(', ') : kind})`
    })
    return refuseInvalid(`${(error as Error).message}. The settings are: ${settings.join('; ') || 'none'}.`)
  }
}

/** Those of its compositions among them. */
export function layerIdsByNode({ itemIds, compositions }: ScriptScene): Record<string, string> {
  // Goes down through all nested compositions. If two levels use the same node name, the nested
  // one wins, because it is assigned later.
  return Object.assign({}, itemIds, ...compositions.map(({ scene }) => layerIdsByNode(scene)))
}

/** Refuses what the script may not change on layers that were there before. */
export function checkSceneEdits({ edits }: ScriptScene): void {
  // Every edit becomes an entry for a single layer, so each is checked against its own target.
  checkPropertyEdits(edits.map(({ itemId, set }) => ({ itemIds: [itemId], set })))
}

/** Places the scene as one undo step of the agent. */
export function commitScene(
  scene: ScriptScene,
  edit: {
    callId: string
    summary: string
    canvas: Canvas
    compositionId: string | null
    recipeId?: string
    allowOverride?: boolean
    /** The video's, by whose limits its motion is judged. */
    kind?: VideoKind
  },
): AgentEditResult<ScriptReceiptData> {
  const { callId, summary, canvas, compositionId, recipeId, allowOverride, kind } = edit
  checkSceneEdits(scene)
  // Measured before place runs, so the content's end does not yet count the layers about to be
  // added.
  const motion = checkScriptScene(scene, canvas, contentEndFrame(), kind)
  // Everything that writes to the project belongs in here, since runAgentEdit runs it as the
  // single undo step.
  const place = (): ScriptReceiptData => {
    applyScriptScene(scene, canvas, callId)
    if (scene.scene3d) applySceneSettings(compositionId, scene.scene3d)
    // Splits off the recipe's layer, which gets a field of its own in the receipt when there is
    // one.
    const { [RECIPE_NODE]: _recipe, ...itemIds } = layerIdsByNode(scene)
    return {
      layers: scene.layers.length,
      keyframes: scene.keyframes.length + scene.vectorKeyframes.length,
      edits: scene.edits.length,
      itemIds,
      ...(recipeId && { recipeId }),
      ...(scene.leftOut && { leftOut: scene.leftOut }),
      ...(motion.length > 0 && { motion }),
    }
  }
  return runAgentEdit(callId, summary, place, undefined, { allowOverride })
}
