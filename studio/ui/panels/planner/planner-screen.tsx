/*
 * Lays out the full planner: tabs on top, the script in the middle, and the summary and the agent
 * at the side. The plan, its figures and the agent port are fetched once here and handed down, so
 * the parts work from the same values. Edits come back up through onEdit, which applies them to
 * the plan of the current render; null in its place makes the parts read-only. The phase is worked
 * out here as well, for the tab bar and the summary alike.
 */
import './planner-screen.css'
import './plan-chip.css'
import './planner-dock.css'
import { type KeyboardEvent, useId } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import type { PlannerPort } from '@/conversation/records'
import { type PlanPhase, planPhase } from '@/creation/planner/plan-figures'
import { useIsAtWork, usePlan, usePlanFigures } from '@/creation/planner/use-plan'
import { lazyPart } from '@/ui/kit/lazy-part'
import { useTranslate } from '@/ui/kit/use-translate'
import { PlanScript } from './plan-script'
import { PlanSummary } from './plan-summary'
import { editPlan, type PlanEdit, usePlannerPort } from './use-planner-port'

interface PlannerScreenProps {
  projectId: string
  /** The editor behind it can be shown. */
  isEditorReady: boolean
  onShowEditor(): void
}

/**
 * Each id completes a translation key under planner.dock.suggestions; 'as const' keeps the ids as
 * literal types, so the keys built from them stay precise.
 */
const SUGGESTIONS = ['shorter', 'hook', 'simpler', 'faster'] as const

const AgentPanel = lazyPart(async () => (await import('../agent/agent-panel')).AgentPanel)

/** The plan of a video, to be read and changed before the agent builds it. */
export default function PlannerScreen({ projectId, isEditorReady, onShowEditor }: PlannerScreenProps) {
  const translate = useTranslate()
  // Ties the selected tab to its panel through aria-controls, with an id that is unique on the
  // page.
  const panelId = useId()
  // While loading, the middle stays empty, so the message that there is no plan does not flash up
  // before the plan arrives.
  const { plan, loading, editable } = usePlan(projectId)
  const figures = usePlanFigures(plan)
  const port = usePlannerPort(projectId)
  // Decides whether the dock is drawn at all. It appears even without a plan, and then without its
  // suggestions.
  const hasAgents = getDesktopBridge()?.agents !== undefined
  // Hooks cannot be skipped, so a missing plan is passed as a list without scenes.
  const isAtWork = useIsAtWork(plan?.scenes ?? [])
  const phase = plan && planPhase(plan, isAtWork)
  // The function closes over the plan of this render, so a change is always made from the plan
  // that is on screen.
  const onEdit = plan && editable ? (edit: PlanEdit) => editPlan(projectId, plan, edit) : null
  return (
    <div className="quobrix-planner">
      <PlannerTabs
        panelId={panelId}
        isEditorReady={isEditorReady}
        phase={phase}
        onShowEditor={onShowEditor}
      />
      <div
        id={panelId}
        role="tabpanel"
        aria-label={translate('planner.tabs.plan')}
        className="quobrix-planner-body"
      >
        <main>
          {plan && figures ? (
            <PlanScript projectId={projectId} plan={plan} figures={figures} onEdit={onEdit} />
          ) : (
            !loading && <NoPlan />
          )}
        </main>
        {(plan || hasAgents) && (
          <aside>
            {plan && figures && (
              <PlanSummary
                plan={plan}
                figures={figures}
                port={port}
                isStopped={phase === 'stopped'}
                onEdit={onEdit}
              />
            )}
            {hasAgents && <PlannerDock port={port} hasPlan={plan !== null} />}
          </aside>
        )}
      </div>
    </div>
  )
}

function NoPlan() {
  const translate = useTranslate()
  return (
    <div className="quobrix-no-plan" role="status">
      <h2>{translate('planner.none.title')}</h2>
      <p>{translate('planner.none.text')}</p>
    </div>
  )
}

interface PlannerTabsProps {
  panelId: string
  isEditorReady: boolean
  /**
   * Null as long as there is no plan; the bar then leaves out the phase.
   */
  phase: PlanPhase | null
  onShowEditor(): void
}

function PlannerTabs({ panelId, isEditorReady, phase, onShowEditor }: PlannerTabsProps) {
  const translate = useTranslate()
  // There are two tabs, so either arrow key leads to the one without focus, and direction plays no
  // part. This moves the focus only; the editor opens when its tab is pressed. The second tab is
  // out of the Tab order through its tabIndex of -1, so the arrows are how the keyboard reaches
  // it.
  const moveFocus = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key !== 'ArrowRight' && event.key !== 'ArrowLeft') return
    const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')]
    tabs.find((tab) => tab !== document.activeElement)?.focus()
  }
  return (
    <header className="quobrix-planner-bar">
      <div role="tablist" aria-label={translate('planner.tabsLabel')} onKeyDown={moveFocus}>
        <button type="button" role="tab" aria-selected aria-controls={panelId}>
          {translate('planner.tabs.plan')}
        </button>
        <button type="button" role="tab" aria-selected={false} tabIndex={-1} onClick={onShowEditor}>
          {translate('planner.tabs.editor')}
        </button>
      </div>
      {!isEditorReady && <span role="status">{translate('planner.editor.loading')}</span>}
      {phase && (
        <span className="quobrix-planner-phase" data-phase={phase}>
          <span className={phase === 'building' ? 'quobrix-agent-shimmer' : undefined}>
            {translate(`planner.phase.${phase}`)}
          </span>
        </span>
      )}
    </header>
  )
}

/** Has the agent change the plan. */
function PlannerDock({ port, hasPlan }: { port: PlannerPort | null; hasPlan: boolean }) {
  const translate = useTranslate()
  return (
    <div className="quobrix-planner-dock">
      {hasPlan && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a flex row in every browser.
        <div role="group" aria-label={translate('planner.dock.label')}>
          {SUGGESTIONS.map((id) => {
            // The label doubles as the message: what the chip says is what the agent is sent, in
            // the person's language.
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
      <AgentPanel surface="planner" />
    </div>
  )
}
