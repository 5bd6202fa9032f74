/*
 * Draws a compact overview of a project's plan for use next to a conversation: title, facts, price
 * and one button per scene. The plan is looked up by project id and its figures are derived from
 * it. This view changes nothing itself: a press on a scene passes the scene's id to the caller,
 * and the change button passes the translated opening of a request, which the person can then
 * complete.
 */
import { formatPlanSeconds } from '@quobrix/agent-core/plan/figures'
import type { ReactNode } from 'react'
import { usePlan, usePlanFigures } from '@/creation/planner/use-plan'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { ScriptFacts } from './plan-script'
import { PlanPrice } from './plan-summary'
import { ScenePreview } from './scene-preview'
import './plan-view.css'

interface PlanViewProps {
  projectId: string
  /** With the beginning of a message that asks for a change. */
  onChange(text: string): void
  onChooseScene(sceneId: string): void
  footer: ReactNode
}

/** The plan beside a conversation: short, to look up a scene and to ask for changes. */
export function PlanView({ projectId, onChange, onChooseScene, footer }: PlanViewProps) {
  const translate = useTranslate()
  const { plan } = usePlan(projectId)
  const figures = usePlanFigures(plan)
  // Both hooks run before this return because React needs the same hooks in the same order on each
  // render. Below it, figures.scenes is read by the index of the scene, so it must hold an entry
  // for each scene in the plan's order.
  if (!plan || !figures) return null
  return (
    <section className="quobrix-plan-view" aria-label={translate('planner.planViewLabel')}>
      <header>
        <h2>{plan.title}</h2>
        <ScriptFacts plan={plan} figures={figures} />
        <PlanPrice figures={figures} />
      </header>
      <ol>
        {plan.scenes.map((scene, index) => (
          <li key={scene.id}>
            <button type="button" onClick={() => onChooseScene(scene.id)}>
              <ScenePreview scene={scene} frame={figures.frame} />
              <span>
                <strong>{scene.beat}</strong>
                <small>{scene.narration || scene.visual.description}</small>
              </span>
              <time>{formatPlanSeconds(figures.scenes[index]!.seconds)}</time>
            </button>
          </li>
        ))}
      </ol>
      <footer>
        <Button variant="secondary" size="sm" onClick={() => onChange(translate('planner.card.changeDraft'))}>
          {translate('planner.card.change')}
        </Button>
        {footer}
      </footer>
    </section>
  )
}
