import { addPlanComment, commentRange, MAX_PLAN_COMMENTS } from '@quobrix/agent-core/plan/comments'
import type { PlanComment, PlanScene, ProjectPlan } from '@quobrix/agent-core/plan/records'
import { editSceneNarration } from '@quobrix/agent-core/plan/revise'
import { notices } from '@/base/notices'
import { errorText, newReason, TextError } from '@/base/text-error'
import { PlanStore } from '@/document/core/plan-store'
import { draftsOf, type ScriptDraft } from './drafts'
import { editProjectPlan } from './planner-port'

const COMMENTED_FIELDS: readonly PlanComment['field'][] = ['narration', 'onScreenText']

/** Its scene; once the agent has written the script anew, the one that stands in its place. */
export function sceneOfDraft(
  { scenes }: Pick<ProjectPlan, 'scenes'>,
  { sceneId, index }: ScriptDraft,
): PlanScene | undefined {
  return scenes.find(({ id }) => id === sceneId) ?? scenes[Math.min(index, scenes.length - 1)]
}

/** The text that a remark is about, or the scene's other one when that is gone. */
function fieldOfRemark(
  scene: PlanScene,
  { field }: NonNullable<ScriptDraft['remarkOn']>,
): PlanComment['field'] {
  return [field, ...COMMENTED_FIELDS].find((name) => scene[name]) ?? 'narration'
}

/** What is being typed for a scene: its narration, or a remark on one of its texts. */
export function draftFor(
  script: readonly ScriptDraft[],
  plan: ProjectPlan,
  scene: PlanScene,
  remarkOn?: PlanComment['field'],
): ScriptDraft | undefined {
  return script.findLast(
    (draft) =>
      sceneOfDraft(plan, draft) === scene &&
      (draft.remarkOn && fieldOfRemark(scene, draft.remarkOn)) === remarkOn,
  )
}

export function typeIntoScript(projectId: string, draft: ScriptDraft): void {
  draftsOf(projectId).setState(({ script }) => ({
    script: [...script.filter(({ id }) => id !== draft.id), draft],
  }))
}

export function dropScriptDraft(projectId: string, draftId: string): void {
  draftsOf(projectId).setState(({ script }) => ({ script: script.filter(({ id }) => id !== draftId) }))
}

/** Puts it into the open plan. What the plan does not take stays a draft, and the person hears why. */
export function storeScriptDraft(projectId: string, draft: ScriptDraft): void {
  const { plan, projectId: owner } = PlanStore.getState()
  if (!plan || owner !== projectId) return
  try {
    const next = planWithDraft(plan, draft, Date.now())
    if (next !== plan) editProjectPlan(projectId, plan, next)
    dropScriptDraft(projectId, draft.id)
  } catch (error) {
    notices.error(errorText(error as Error))
  }
}

/** Whoever sends the agent a request wants it to know all that they have written. */
export function storeScriptDrafts(projectId: string): void {
  for (const draft of draftsOf(projectId).getState().script) storeScriptDraft(projectId, draft)
}

function planWithDraft(plan: ProjectPlan, draft: ScriptDraft, at: number): ProjectPlan {
  const { id, text, remarkOn } = draft
  const scene = sceneOfDraft(plan, draft)
  if (!scene) return plan
  if (!remarkOn) return text.trim() === scene.narration ? plan : editSceneNarration(plan, scene.id, text, at)
  if (!text.trim()) return plan
  const field = fieldOfRemark(scene, remarkOn)
  const range = commentRange(scene[field], remarkOn) ?? { start: 0, end: scene[field].length }
  const next = addPlanComment(plan, { sceneId: scene.id, field, text, ...range }, { id, at })
  if (!next) throw new TextError(newReason('errors.planComments', { count: MAX_PLAN_COMMENTS }))
  return next
}
