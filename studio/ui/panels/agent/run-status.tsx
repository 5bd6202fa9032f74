import { Check, Circle, LoaderCircle } from 'lucide'
import { toldText } from '@/base/text-error'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { useConversationState } from './conversation-context'
import './run-status.css'

const WorkingIcon = createIcon(LoaderCircle, 'WorkingIcon')
const PLAN_ICONS = {
  pending: createIcon(Circle, 'PendingIcon'),
  in_progress: createIcon(LoaderCircle, 'InProgressIcon'),
  completed: createIcon(Check, 'CompletedIcon'),
}

/** What the agent is doing now, or how its last request ended. */
export function RunStatus() {
  useTranslate()
  const isRunning = useConversationState(({ phase }) => phase !== 'idle')
  const status = useConversationState((state) => state.status)
  const aim = useConversationState(({ thought, intent }) => thought ?? intent)
  /** Others tell what went wrong, or how signing in goes. */
  const isToldElsewhere = useConversationState(
    ({ error, setupProviderId }) => error !== null || setupProviderId !== null,
  )
  const isWaiting = useConversationState(({ phase }) => phase === 'approval')
  return (
    <div className="quobrix-agent-run">
      {isRunning && <AgentPlan />}
      {/* Always there, so that screen readers tell what comes into it. */}
      <p role="status">
        {isRunning && !isWaiting && <WorkingIcon size={14} className="quobrix-spinning" />}
        {(isRunning || !isToldElsewhere) && <span>{status && toldText(status)}</span>}
      </p>
      {isRunning && aim && <small data-tooltip="">{aim}</small>}
    </div>
  )
}

/** The steps that the agent has set itself. */
function AgentPlan() {
  const translate = useTranslate()
  const steps = useConversationState(({ plan }) => plan)
  if (steps.length === 0) return null
  return (
    <ol aria-label={translate('agentPanel.plan')}>
      {steps.map(({ title, status }, index) => {
        const Icon = PLAN_ICONS[status]
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: the steps have no ids, and their titles may repeat.
          <li key={index} data-status={status} aria-current={status === 'in_progress' ? 'step' : undefined}>
            <Icon size={12} className={status === 'in_progress' ? 'quobrix-spinning' : undefined} />
            <span data-tooltip="">{title}</span>
          </li>
        )
      })}
    </ol>
  )
}
