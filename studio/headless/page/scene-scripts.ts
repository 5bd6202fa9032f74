/*
 * Runs scene scripts on a project file and rebuilds the recipes made from them. Both methods first
 * load the project into the page's document state, which the later steps work on without being
 * handed it. They then compile, check the shaders, commit, look over the layout and read the
 * changed project back. That order matters: whatever may refuse comes before the commit, and the
 * layout check and the answer need the committed layers.
 */
import type { GraphicValues } from '@quobrix/agent-core/graphics/controls'
import { newId } from '@/base/ids'
import { applyRecipeRebuild, findRecipeGroup, rebuildRecipe } from '@/creation/scripts/recipe-rebuild'
import { compileSceneScript, sceneItemIds } from '@/creation/scripts/run-script'
import { commitScene, wrapSceneInRecipe } from '@/creation/scripts/scene-edit'
import { requireDrawableShaders } from '@/creation/scripts/script-shaders'
import { runAgentEdit } from '@/executor/core/edit-transaction'
import { workingCanvas } from '@/executor/edits/families'
import { openReviewTimeline } from '@/executor/perception/open-view'
import { checkNewLayers } from '@/executor/review/script-scenes'
import type { EngineRefusal, HarnessApi } from '../records'
import { changedProject, loadHarnessProject } from './load-project'
import { answerRefusals } from './refusals'

const SUMMARY = 'Run a scene script'

/**
 * The success answer without its refusal, marked `ok: true`, so that each method has to return one
 * or the other explicitly.
 */
type Answer<Method extends 'runScript' | 'regenerateRecipe'> = Promise<
  (Exclude<Awaited<ReturnType<HarnessApi[Method]>>, EngineRefusal> & { ok: true }) | EngineRefusal
>

export async function runScript(input: Parameters<HarnessApi['runScript']>[0]): Answer<'runScript'> {
  const { source, safeArea, recipe, kind } = input
  // Loading stands outside `answerRefusals`, so an error thrown here reaches the caller of this
  // method as it is.
  await loadHarnessProject(input)
  return answerRefusals(async (): Answer<'runScript'> => {
    const canvas = workingCanvas(null)
    const values = recipe?.values as GraphicValues | undefined
    const run = await compileSceneScript(source, { canvas, safeArea, values, openMedia: true })
    // Returned before anything is committed, so a failing script adds no layers to the loaded
    // project.
    if (!run.ok) return { ok: false, code: 'script_failed', message: run.message, issues: run.issues }
    await requireDrawableShaders(run.scene, canvas)
    // The source, values and safe area are stored with the recipe, because a later rebuild may
    // come with none of them. Without a recipe the scene is committed bare and no recipe id is
    // answered.
    const { scene, recipeId } = recipe
      ? wrapSceneInRecipe(
          run.scene,
          { name: recipe.name, values, source, ...(safeArea && { safeArea }) },
          canvas,
        )
      : { scene: run.scene, recipeId: undefined }
    // With a recipe, the call id is built from its id. `regenerateRecipe` forms the same id and so
    // edits under the call that made the layers. A plain script gets a fresh one.
    const callId = `quobrix:${recipeId ?? newId()}`
    const edit = { callId, summary: SUMMARY, canvas, compositionId: null, recipeId, kind }
    const { data } = commitScene(scene, edit)
    // The ids come from the scene as compiled, before the recipe wrapping. The review timeline has
    // to be opened after the commit to contain the new layers.
    const layout = checkNewLayers(sceneItemIds(run.scene), { view: openReviewTimeline(), safeArea })
    // Optional parts are spread in only when there is something to tell, so their keys are absent
    // instead of undefined or empty.
    return {
      ok: true,
      project: changedProject(),
      itemIds: data.itemIds,
      ...(recipeId && { recipeId }),
      ...(data.leftOut && { leftOut: data.leftOut }),
      ...(data.motion && { motion: data.motion }),
      ...(layout.length > 0 && { layout }),
    }
  })
}

export async function regenerateRecipe(
  input: Parameters<HarnessApi['regenerateRecipe']>[0],
): Answer<'regenerateRecipe'> {
  const { recipeId, values, source, kind } = input
  await loadHarnessProject(input)
  return answerRefusals(async (): Answer<'regenerateRecipe'> => {
    const canvas = workingCanvas(null)
    // An id that is unknown and an id of an ordinary layer end in the same refusal.
    const group = findRecipeGroup(recipeId)
    if (!group) return { ok: false, code: 'not_found', message: `${recipeId} is not a recipe layer.` }
    const request = { source, values: values as GraphicValues | undefined, openMedia: true }
    const run = await rebuildRecipe(group, request, canvas)
    if (!run.ok) return { ok: false, code: 'script_failed', message: run.message, issues: run.issues }
    await requireDrawableShaders(run.rebuild.scene, canvas)
    // The rebuild is applied inside one edit, under the call id that `runScript` derived from this
    // recipe.
    const { data } = runAgentEdit(
      `quobrix:${recipeId}`,
      `Rebuild ${group.recipe.name}`,
      () => applyRecipeRebuild(group, run.rebuild, canvas, { kind }),
      undefined,
      { allowOverride: true },
    )
    const { created, updated, removed, skipped, sounds, leftOut, motion } = data
    // The request carries no safe area, so the one stored at the first run applies. Only created
    // and updated layers are checked.
    const { safeArea } = group.recipe
    const layout = checkNewLayers([...created, ...updated], { view: openReviewTimeline(), safeArea })
    return {
      ok: true,
      project: changedProject(),
      created,
      updated,
      removed,
      skipped,
      ...(sounds !== undefined && { sounds }),
      ...(leftOut && { leftOut }),
      ...(motion && { motion }),
      ...(layout.length > 0 && { layout }),
    }
  })
}
