import { newId } from '@/base/ids'
import { compileSceneScript, sceneItemIds } from '@/creation/scripts/run-script'
import { commitScene, wrapSceneInRecipe } from '@/creation/scripts/scene-edit'
import { requireDrawableShaders } from '@/creation/scripts/script-shaders'
import { CurrentProjectStore } from '@/document/core/project-store'
import { workingCanvas } from '@/executor/edits/families'
import { openReviewTimeline } from '@/executor/perception/open-view'
import { checkNewLayers } from '@/executor/review/script-scenes'
import type { HarnessApi, Refusal } from '../records'
import { editedProject, loadHarnessProject } from './load-project'
import { answerRefusals } from './refusals'

const SUMMARY = 'Run a scene script'

type Answer<Method extends 'runScript' | 'regenerateRecipe'> = Promise<
  (Exclude<Awaited<ReturnType<HarnessApi[Method]>>, Refusal> & { ok: true }) | Refusal
>

export async function runScript(input: Parameters<HarnessApi['runScript']>[0]): Answer<'runScript'> {
  const { source, safeArea, recipe } = input
  await loadHarnessProject(input)
  return answerRefusals(async (): Answer<'runScript'> => {
    const canvas = workingCanvas(null)
    const values = recipe?.values as Parameters<typeof compileSceneScript>[1]['values']
    const run = await compileSceneScript(source, { canvas, safeArea, values, openMedia: true })
    if (!run.ok) return { ok: false, code: 'script_failed', message: run.message, issues: run.issues }
    await requireDrawableShaders(run.scene, canvas)
    const { scene, recipeId } = recipe
      ? wrapSceneInRecipe(
          run.scene,
          { name: recipe.name, values, source, ...(safeArea && { safeArea }) },
          canvas,
        )
      : { scene: run.scene, recipeId: undefined }
    const callId = `quobrix:${recipeId ?? newId()}`
    const { data } = commitScene(scene, { callId, summary: SUMMARY, canvas, compositionId: null, recipeId })
    const layout = checkNewLayers(sceneItemIds(run.scene), { view: openReviewTimeline(), safeArea })
    return {
      ok: true,
      project: editedProject(CurrentProjectStore.getState().currentProject!),
      itemIds: data.itemIds,
      ...(recipeId && { recipeId }),
      ...(layout.length > 0 && { layout }),
    }
  })
}
