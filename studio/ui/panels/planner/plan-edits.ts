/*
 * Builds plan edits: functions that take the plan and a time and answer a plan with a further
 * version, noted as made by a person. Nothing changes until the receiver runs them, so they work
 * on the plan it passes and not on the one that was rendered.
 */
import { type PlanPacing, type PlanScene, planContent } from '@quobrix/agent-core/plan/records'
import { addPlanVersion, restorePlanVersion } from '@quobrix/agent-core/plan/revise'
import type { PlanEdit } from './use-planner-port'

/** Null is the plan's own. */
export function setScenePacing(sceneId: string, pacing: PlanPacing | null): PlanEdit {
  // Null becomes undefined, which the spread in `patchScene` still writes over an earlier pacing.
  return patchScene(sceneId, { pacing: pacing ?? undefined }, `pacing: ${pacing ?? 'the plan’s'}`)
}

/** Null is the plan's own. */
export function setSceneVoice(sceneId: string, voice: { id: string; name: string } | null): PlanEdit {
  return patchScene(sceneId, { voice: voice?.id }, `voice: ${voice?.name ?? 'the plan’s'}`)
}

export function setPlanPacing(pacing: PlanPacing): PlanEdit {
  return (plan, at) => {
    // The brief is copied whole, so its other fields survive.
    const content = { ...planContent(plan), brief: { ...plan.brief, pacing } }
    return addPlanVersion(plan, content, { note: `pacing: ${pacing}`, by: 'person', at })
  }
}

export function returnToVersion(version: number): PlanEdit {
  return (plan, at) => restorePlanVersion(plan, version, { note: `Back to v${version}`, by: 'person', at })
}

function patchScene(sceneId: string, patch: Partial<PlanScene>, note: string): PlanEdit {
  return (plan, at) => {
    // Scenes with another id keep their identity.
    const scenes = plan.scenes.map((scene) => (scene.id === sceneId ? { ...scene, ...patch } : scene))
    return addPlanVersion(plan, { ...planContent(plan), scenes }, { note, by: 'person', at })
  }
}
