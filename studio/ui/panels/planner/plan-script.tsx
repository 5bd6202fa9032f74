/*
 * Lays out the plan as a script: title and facts, outlines to choose from, the brief, then one row
 * per scene. All edits go up through the one `onEdit`, and the new plan comes back as a prop. Two
 * things are kept across such a change: the row that holds a draft whose scene is gone, and a
 * short highlight on the scenes that differ from the plan before.
 */
import './plan-script.css'
import './plan-outlines.css'
import { formatPlanSeconds } from '@quobrix/agent-core/plan/figures'
import { type PlanScene, type ProjectPlan, planContent } from '@quobrix/agent-core/plan/records'
import { planChanges, takePlanOutline } from '@quobrix/agent-core/plan/revise'
import { useEffect, useRef, useState } from 'react'
import { useStore } from '@/base/use-store'
import { draftsOf } from '@/conversation/drafts'
import { sceneOfDraft } from '@/conversation/script-drafts'
import type { PlanFigures } from '@/creation/planner/plan-figures'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { PlanBriefRows } from './plan-brief'
import { SceneRow } from './scene-row'
import type { PlanEdit } from './use-planner-port'

interface PlanScriptProps {
  projectId: string
  plan: ProjectPlan
  figures: PlanFigures
  /** Null while the plan can only be read. */
  onEdit: ((edit: PlanEdit) => void) | null
}

interface PlanOutlinesProps {
  plan: ProjectPlan
  onEdit: ((edit: PlanEdit) => void) | null
}

/** As long as the ring takes to fade. */
const LIT_MS = 1_200

/** The video to be, from its first scene to its last. */
export function PlanScript({ projectId, plan, figures, onEdit }: PlanScriptProps) {
  const lit = useLitScenes(plan)
  // The last draft in the list that is not a remark and whose scene id is no longer in the plan.
  // With scenes `a` and `b`, a draft for `c` is found.
  const homeless = useStore(draftsOf(projectId), ({ script }) =>
    script.findLast(({ sceneId, remarkOn }) => !remarkOn && !plan.scenes.some(({ id }) => id === sceneId)),
  )
  // The row in which somebody types stays as it is, with the cursor, when the agent writes the script anew.
  const rowOf = (scene: PlanScene) =>
    homeless && sceneOfDraft(plan, homeless) === scene ? homeless.sceneId : scene.id
  // The key comes from `rowOf`: if scene `x` now takes the draft written for `c`, its row keeps
  // the key `c`, and React keeps the text field instead of mounting a new one. The figures are
  // matched to the scenes by index, so both lists must have the same order and length.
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
            key={rowOf(scene)}
            projectId={projectId}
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
  // The target is told only when there is one; the total and the frame are shown in any case.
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

/** The scenes that have just changed. */
function useLitScenes(plan: ProjectPlan): ReadonlySet<string> {
  const [lit, setLit] = useState<ReadonlySet<string>>(new Set())
  // Starts with the first plan, so nothing lights up on mount.
  const previous = useRef(plan)
  const timers = useRef(new Set<ReturnType<typeof setTimeout>>())

  useEffect(() => {
    const before = previous.current
    // Set before the early returns, so that each plan is compared with the one directly before it.
    previous.current = plan
    // An unchanged scenes array needs no comparison, and a switch to a different plan is not a
    // change of its scenes.
    if (before.scenes === plan.scenes || before.id !== plan.id) return
    const changes = planChanges(planContent(before), planContent(plan))
    // A removed scene has no row left to light.
    const ids = changes.flatMap(({ part, kind, sceneId }) =>
      part === 'scenes' && kind !== 'removed' && sceneId ? [sceneId] : [],
    )
    if (ids.length === 0) return
    // Adds to the scenes that are still lit from an earlier change. A new set is needed because
    // React compares state by identity.
    setLit((current) => new Set([...current, ...ids]))
    // The effect returns no cleanup, since a plan that arrives within this time would otherwise
    // cancel the timer and leave the earlier scenes lit.
    const timer = setTimeout(() => {
      timers.current.delete(timer)
      setLit((current) => new Set([...current].filter((id) => !ids.includes(id))))
    }, LIT_MS)
    timers.current.add(timer)
  }, [plan])

  useEffect(() => {
    // The ref holds the same set for the life of the component, so the cleanup at unmount also
    // sees timers added after this line ran.
    const pending = timers.current
    return () => {
      for (const timer of pending) clearTimeout(timer)
    }
  }, [])
  return lit
}

/** Whole scripts that the agent offers to choose from. The one that is taken becomes the plan’s. */
function PlanOutlines({ plan, onEdit }: PlanOutlinesProps) {
  // The hook stands before the early return to keep the order of hooks the same in every render.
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
