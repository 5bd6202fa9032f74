/*
 * Offers the plan's alternative texts for one scene as buttons, grouped by alternative under the
 * name of the field. A press sends an edit up through `onEdit`; the plan is not changed here.
 */
import type { PlanScene, ProjectPlan } from '@quobrix/agent-core/plan/records'
import { takePlanWording } from '@quobrix/agent-core/plan/revise'
import { useTranslate } from '@/ui/kit/use-translate'
import type { PlanEdit } from './use-planner-port'

interface SceneWordingsProps {
  plan: ProjectPlan
  scene: PlanScene
  onEdit: ((edit: PlanEdit) => void) | null
}

/** Other words that the agent offers for a text of the scene; a press puts them there. */
export function SceneWordings({ plan, scene, onEdit }: SceneWordingsProps) {
  const translate = useTranslate()
  // `id` names the alternative and `option` the chosen text. The plan and the time are supplied by
  // whoever runs the edit, so a press does not depend on the plan of this render.
  return plan.alternatives
    .filter(({ sceneId }) => sceneId === scene.id)
    .map(({ id, field, options }) => (
      <section key={id} className="quobrix-plan-wordings">
        <h4>{translate(`planner.wordings.${field}`)}</h4>
        {options.map((option) => (
          <button
            key={option}
            type="button"
            disabled={!onEdit}
            onClick={() => onEdit?.((current, at) => takePlanWording(current, id, option, at))}
          >
            {option}
          </button>
        ))}
      </section>
    ))
}
