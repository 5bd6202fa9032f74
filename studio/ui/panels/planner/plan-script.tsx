import { formatPlanSeconds } from '@quobrix/agent-core/plan/figures'
import type { ProjectPlan } from '@quobrix/agent-core/plan/records'
import type { PlanFigures } from '@/creation/planner/plan-figures'
import { useTranslate } from '@/ui/kit/use-translate'
import { PlanBriefRows } from './plan-brief'
import { PlanOutlines } from './plan-outlines'
import { SceneRow } from './scene-row'
import { useLitScenes } from './use-lit-scenes'
import type { PlanEdit } from './use-planner-port'
import './plan-script.css'

interface PlanScriptProps {
  plan: ProjectPlan
  figures: PlanFigures
  /** Null while the plan can only be read. */
  onEdit: ((edit: PlanEdit) => void) | null
}

/** The video to be, from its first scene to its last. */
export function PlanScript({ plan, figures, onEdit }: PlanScriptProps) {
  const lit = useLitScenes(plan)
  return (
    <section className="quobrix-plan-script" aria-labelledby="plan-title">
      <header>
        <h2 id="plan-title">{plan.title}</h2>
        <ScriptFacts plan={plan} figures={figures} />
      </header>
      <PlanOutlines plan={plan} onEdit={onEdit} />
      <PlanBriefRows plan={plan} onEdit={onEdit} />
      <ol>
        {plan.scenes.map((scene, index) => (
          <SceneRow
            key={scene.id}
            plan={plan}
            scene={scene}
            figure={figures.scenes[index]!}
            frame={figures.frame}
            number={index + 1}
            isLit={lit.has(scene.id)}
            onEdit={onEdit}
          />
        ))}
      </ol>
    </section>
  )
}

export function ScriptFacts({ plan, figures }: Pick<PlanScriptProps, 'plan' | 'figures'>) {
  const translate = useTranslate()
  const { totalSeconds, targetSeconds, frame } = figures
  const length = formatPlanSeconds(totalSeconds)
  return (
    <p>
      {translate('planner.script.description', { count: plan.scenes.length, length })}
      {targetSeconds !== undefined && ` ${translate('planner.script.target', { count: targetSeconds })}`}
      {` · ${frame}`}
    </p>
  )
}
