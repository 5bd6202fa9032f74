/*
 * Shows the agent panel for the planner and, once there is a plan, a row of ready-made requests
 * above it. A press sends the translated text of the chip through the port, exactly as the chip
 * shows it. Without a port, or while its agent is not ready, the chips stay visible but disabled.
 */
import { lazy, Suspense } from 'react'
import type { PlannerPort } from '@/conversation/records'
import { useTranslate } from '@/ui/kit/use-translate'
import './plan-chip.css'
import './planner-dock.css'

/**
 * Each id is also the last part of a translation key, so a new one needs its text under
 * planner.dock.suggestions.
 */
const SUGGESTIONS = ['shorter', 'hook', 'simpler', 'faster']

/**
 * React's lazy expects a module with a default export, so the named export is wrapped as one.
 */
const AgentPanel = lazy(async () => ({ default: (await import('../agent/agent-panel')).AgentPanel }))

/** Has the agent change the plan. */
export function PlannerDock({ port, hasPlan }: { port: PlannerPort | null; hasPlan: boolean }) {
  const translate = useTranslate()
  return (
    <div className="quobrix-planner-dock">
      {hasPlan && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a flex row in every browser.
        <div role="group" aria-label={translate('planner.dock.label')}>
          {SUGGESTIONS.map((id) => {
            const text = translate(`planner.dock.suggestions.${id}`)
            return (
              <button
                key={id}
                type="button"
                className="quobrix-plan-chip"
                disabled={!port?.agentReady}
                onClick={() => port?.send(text)}
              >
                {text}
              </button>
            )
          })}
        </div>
      )}
      <Suspense>
        <AgentPanel surface="planner" />
      </Suspense>
    </div>
  )
}
