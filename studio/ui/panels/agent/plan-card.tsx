/*
 * Shows the open project's plan as a card in the conversation, with its price and either the way
 * to start it or the progress of its scenes. What it offers is derived on each render from the
 * plan, the approval and the build state of the scenes. Approving goes out through the planner
 * port, while asking for a change only prepares a draft in the conversation.
 */
import { isPlanApproved } from '@quobrix/agent-core/plan/contents'
import { useId, useState, useSyncExternalStore } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { onPlannerPort, plannerPort } from '@/conversation/planner-port'
import { useIsAtWork, usePlanFigures } from '@/creation/planner/use-plan'
import { PlanStore } from '@/document/core/plan-store'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { PlanPrice } from '../planner/plan-summary'
import { useConversation } from './conversation-context'
import { beginDraft } from './draft'
import './cards.css'

/** The project's video plan: to be approved, or how far it is built. */
export function PlanCard({ onOpen }: { onOpen(): void }) {
  const translate = useTranslate()
  const { store, projectId, focusRequest } = useConversation()
  // The store holds one plan at a time, so a plan that belongs to another project counts as none.
  const plan = useStore(PlanStore, (state) => (state.projectId === projectId ? state.plan : null))
  const port = useSyncExternalStore(onPlannerPort, plannerPort)
  const figures = usePlanFigures(plan)
  const isAtWork = useIsAtWork(plan?.scenes ?? [])
  const [isApproving, setIsApproving] = useState(false)
  const titleId = useId()
  // Stands below the hooks, because React needs them called in the same order on every render,
  // with or without a plan.
  if (!plan || !figures || plan.scenes.length === 0) return null

  const total = plan.scenes.length
  const ready = plan.scenes.filter(({ build }) => build?.status === 'ready').length
  // One ready scene is enough to leave the planning phase, even if the plan is not approved. With
  // 3 of 5 scenes ready and nothing at work, the card is stopped and offers to resume; with 5 of 5
  // it shows no buttons.
  const isPlanning = !isPlanApproved(plan) && ready === 0
  const isStopped = !isPlanning && !isAtWork && ready < total
  const change = () => {
    beginDraft(store, translate('planner.card.changeDraft'))
    focusRequest()
  }
  const run = async () => {
    setIsApproving(true)
    // Passes on the same credits figure that the price above is drawn from. Without a port the
    // outcome is undefined, so no notice appears.
    const outcome = await port?.approve(figures.credits)
    if (outcome?.error) notices.error(errorText(outcome.error))
    setIsApproving(false)
  }
  return (
    <article className="quobrix-agent-card" aria-labelledby={titleId}>
      <header>
        <h3 id={titleId}>
          <button type="button" onClick={onOpen}>
            {plan.title}
          </button>
        </h3>
        {!isPlanning && (
          <small role="status">
            {ready === total
              ? translate('planner.phase.built')
              : translate(isAtWork ? 'planner.card.building' : 'planner.card.stopped', { ready, total })}
          </small>
        )}
      </header>
      <PlanPrice figures={figures} />
      {(isPlanning || isStopped) && (
        <footer>
          <Button size="xs" disabled={isApproving || !port?.agentReady || port.running} onClick={run}>
            {translate(isStopped ? 'planner.summary.resume' : 'planner.card.run')}
          </Button>
          <Button size="xs" variant="ghost" onClick={change}>
            {translate('planner.card.change')}
          </Button>
        </footer>
      )}
    </article>
  )
}
