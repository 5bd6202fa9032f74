/*
 * Plans the tool call that builds a new scene from a script, and words what the user is told about
 * it. The script is compiled and checked first, and the returned plan places nothing until its
 * commit runs. A hold on the scene links the two stages: it is taken while planning, checked again
 * at commit and released by dispose. After the commit, layout notes are added to the receipt where
 * there are some.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { refuseInvalid } from '@/executor/core/errors'
import { fact } from '@/executor/core/facts'
import { workingCanvas } from '@/executor/edits/families'
import { holdSceneForScope, sceneMediaIds } from '@/executor/media/asset-read-set'
import type { HandlerContext, ScriptScene, ToolPlan } from '@/executor/records'
import { receiptLayoutNotes } from '@/executor/review/layout-inspection'
import { compileSceneScript, sceneItemIds } from './run-script'
import { checkSceneEdits, commitScene, wrapSceneInRecipe } from './scene-edit'
import { requireDrawableShaders } from './script-shaders'

/** Builds a whole scene on new tracks as one undo step. */
export async function runScript(call: ToolCall<'run_script'>, context: HandlerContext): Promise<ToolPlan> {
  const { summary, source, safeArea, recipe, override, kind } = call.args
  const { compositionId } = call.scope
  const canvas = workingCanvas(compositionId)
  const { signal } = context
  // Media addresses are asked for here because these layers are going to be placed and shown.
  const run = await compileSceneScript(source, {
    canvas,
    safeArea,
    signal,
    openMedia: true,
    values: recipe?.values,
  })
  // A failed script ends the call here, with every issue attached so that all of them can be
  // mended in one go.
  if (!run.ok) refuseInvalid(run.message, { errors: toolIssues(run.issues) })
  await requireDrawableShaders(run.scene, canvas)
  // The project may have changed during the awaits above, so this is checked before the scene is
  // built on further.
  context.assertCurrent()
  // Only the wrapped scene is committed. The details and the layout notes below keep using
  // run.scene, so they speak of the script's own layers and not of the one that wraps them.
  const { scene, recipeId } = recipe
    ? wrapSceneInRecipe(run.scene, { ...recipe, source, ...(safeArea && { safeArea }) }, canvas)
    : { scene: run.scene, recipeId: undefined }
  // Refuses forbidden edits while still planning. commitScene checks them again, because the
  // layers may change before the commit.
  checkSceneEdits(scene)
  const hold = holdSceneForScope(call.scope, scene, signal)
  return {
    summary,
    details: [
      ...describeScene(run.scene),
      'The script ran in a sandbox with no network or file access. One Undo step.',
      ...(override
        ? [fact('override', 'Overrides changes you made to these properties in the editor.')]
        : []),
    ],
    commit() {
      // Time passes between plan and commit, so the hold is checked before anything is written.
      // There may be no hold at all, hence the optional call.
      hold?.assertCurrent()
      const edit = { callId: call.callId, summary, canvas, compositionId, recipeId, kind }
      return commitScene(scene, { ...edit, allowOverride: override })
    },
    async afterCommit(result, guard) {
      const made = { itemIds: sceneItemIds(run.scene), ...(safeArea && { safeArea }) }
      const layout = await receiptLayoutNotes(call, made, guard)
      // The layout joins the data already in the receipt; without notes the result goes back as it
      // came.
      return layout.length > 0 ? { ...result, data: { ...(result.data as object), layout } } : result
    },
    dispose: () => hold?.dispose(),
  }
}

/**
 * Gives an issue without a code the code “invalid”, and keeps its pointer and message as they are.
 */
export function toolIssues(issues: readonly { pointer: string; message: string; code?: string }[]) {
  return issues.map(({ code = 'invalid', ...issue }) => ({ code, ...issue }))
}

/**
 * The first line is always there, and each of the others appears only when the scene has something
 * of its kind.
 */
function describeScene(scene: ScriptScene): string[] {
  const { layers, keyframes, vectorKeyframes, edits } = scene
  const keys = keyframes.length + vectorKeyframes.length
  // Counts layers, not edits: three edits on two layers read as two existing layers. Media below
  // are counted once each in the same way.
  const edited = new Set(edits.map(({ itemId }) => itemId)).size
  const media = new Set(sceneMediaIds(scene)).size
  const transitions = counted(scene.transitions.length, 'transition')
  return [
    `Adds ${counted(layers.length, 'layer')} on new tracks above the timeline`,
    ...(keys > 0 ? [`Keys ${counted(keys, 'animation value')}`] : []),
    ...(edited > 0 ? [`Changes properties on ${counted(edited, 'existing layer')}`] : []),
    ...(media > 0 ? [`Shows ${counted(media, 'library image or video', 'library images or videos')}`] : []),
    ...(layers.some(({ guide }) => guide)
      ? ['Puts reference layers on guide tracks, left out of exports']
      : []),
    ...(layers.some(({ track }) => track)
      ? [`Plays its beats one after another on one track with ${transitions} between them`]
      : []),
    ...(scene.scene3d ? ['Sets the 3D render settings (scene3d) of the open timeline'] : []),
  ]
}
