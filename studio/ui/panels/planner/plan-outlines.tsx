/*
 * Shows each outline of a plan with its title, summary and the beats of its scenes, and a button
 * to take it. Taking one sends `onEdit` a function that finds the outline by id in the plan it is
 * given, so the choice applies to the plan at that moment and not to the rendered one.
 */
import type { ProjectPlan } from '@quobrix/agent-core/plan/records'
import { takePlanOutline } from '@quobrix/agent-core/plan/revise'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import type { PlanEdit } from './use-planner-port'
import './plan-outlines.css'

interface PlanOutlinesProps {
  plan: ProjectPlan
  /**
   * Null leaves the outlines readable and disables their buttons.
   */
  onEdit: ((edit: PlanEdit) => void) | null
}

/** Whole scripts that the agent offers to choose from. The one that is taken becomes the plan’s. */
export function PlanOutlines({ plan, onEdit }: PlanOutlinesProps) {
  // Called before the early return, since React needs the same hooks in every render.
  const translate = useTranslate()
  if (plan.outlines.length === 0) return null
  return (
    <section className="quobrix-plan-outlines" aria-labelledby="plan-outlines">
      <h3 id="plan-outlines">{translate('planner.outlines.title')}</h3>
      <ul>
        {plan.outlines.map(({ id, title, summary, scenes }) => (
          <li key={id}>
            <h4>{title}</h4>
            <p>{summary}</p>
            <ol>
              {scenes.map(({ beat }, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: the scenes of an outline may lack ids.
                <li key={index}>{beat}</li>
              ))}
            </ol>
            <Button
              variant="secondary"
              size="sm"
              disabled={!onEdit}
              aria-label={translate('planner.outlines.take', { title })}
              onClick={() => onEdit?.((current, at) => takePlanOutline(current, id, at))}
            >
              {translate('planner.outlines.use')}
            </Button>
          </li>
        ))}
      </ul>
    </section>
  )
}
