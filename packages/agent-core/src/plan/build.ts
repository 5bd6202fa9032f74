import { z } from 'zod'
import { idSchema } from '../fields'
import { isSameData } from '../plain-data'
import {
  MAX_PLAN_SCENES,
  type PlanScene,
  type PlanSceneBuild,
  type ProjectPlan,
  planBriefSchema,
  planMusicSchema,
  planOutlineSceneSchema,
  planSceneBuildSchema,
  planVoiceSchema,
  words,
} from './records'
import { findPlanScene } from './versions'

const { status, progress, taskKey, previewFrame, itemIds, error } = planSceneBuildSchema.shape

export const planBuildFields = {
  sceneId: idSchema,
  status,
  progress,
  taskKey,
  previewFrame,
  itemIds,
  markerId: idSchema.optional(),
  error,
}

export type PlanBuildMark = z.infer<z.ZodObject<typeof planBuildFields>>

/** A plan as a blueprint keeps it. */
export const planBlueprintSchema = z.strictObject({
  brief: planBriefSchema,
  scenes: z.array(planOutlineSceneSchema).min(1).max(MAX_PLAN_SCENES),
  voice: planVoiceSchema.optional(),
  music: planMusicSchema.optional(),
})

export type PlanBlueprint = z.infer<typeof planBlueprintSchema>

export const saveBlueprintFields = {
  name: words(80),
  /** What it is for, in a line. */
  description: words(200).optional(),
}

export const deleteBlueprintFields = { blueprintId: idSchema }

export const saveSeriesFields = {
  /** Of a new series; without one an episode updates the series it belongs to. */
  name: words(80).optional(),
  /** The person's standing wishes, one a line. */
  rules: words(4000).optional(),
}

export const rememberSeriesFields = { rule: words(300) }

/** Says where the build of a scene stands; the same plan when it stands there already. */
export function markSceneBuild(plan: ProjectPlan, mark: PlanBuildMark, at: number): ProjectPlan {
  const scene = findPlanScene(plan, mark.sceneId)
  const marked: PlanScene = {
    ...scene,
    build: sceneBuildState(scene, mark),
    ...(mark.markerId && { markerId: mark.markerId }),
  }
  if (isSameData(scene, marked)) return plan
  return {
    ...plan,
    scenes: plan.scenes.map((candidate) => (candidate === scene ? marked : candidate)),
    updatedAt: at,
  }
}

/** A queued scene starts over and forgets its earlier build. */
function sceneBuildState({ build }: PlanScene, mark: PlanBuildMark): PlanSceneBuild {
  const taskKey = mark.taskKey ?? build?.taskKey
  const itemIds = mark.itemIds ?? build?.itemIds
  const made = { ...(taskKey && { taskKey }), ...(itemIds?.length && { itemIds }) }
  switch (mark.status) {
    case 'queued':
      return { status: 'queued' }
    case 'making':
      return {
        status: 'making',
        ...(mark.progress !== undefined && { progress: mark.progress }),
        ...made,
      }
    case 'failed':
      return {
        status: 'failed',
        ...made,
        error: mark.error ?? build?.error ?? 'This scene could not be made.',
      }
    case 'ready': {
      const previewFrame = mark.previewFrame ?? build?.previewFrame
      return {
        status: 'ready',
        ...made,
        ...(previewFrame !== undefined && { previewFrame }),
        ...(build?.previewAssetId && { previewAssetId: build.previewAssetId }),
      }
    }
  }
}
