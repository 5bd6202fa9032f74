/*
 * Compares each new plan with the one before and returns the ids of scenes that have just been
 * added or altered. Each batch of ids gets its own timer, which takes the same ids out again.
 */
import { type ProjectPlan, planContent } from '@quobrix/agent-core/plan/records'
import { planChanges } from '@quobrix/agent-core/plan/revise'
import { useEffect, useRef, useState } from 'react'

/** As long as the ring takes to fade. */
const LIT_MS = 1_200

/** The scenes that have just changed. */
export function useLitScenes(plan: ProjectPlan): ReadonlySet<string> {
  const [lit, setLit] = useState<ReadonlySet<string>>(new Set())
  const previous = useRef(plan)
  const timers = useRef(new Set<ReturnType<typeof setTimeout>>())

  useEffect(() => {
    const before = previous.current
    previous.current = plan
    // An unchanged `scenes` array needs no comparison, and a different `id` is another plan, whose
    // scenes should not all light up.
    if (before.scenes === plan.scenes || before.id !== plan.id) return
    const changes = planChanges(planContent(before), planContent(plan))
    const ids = changes.flatMap(({ part, kind, sceneId }) =>
      part === 'scenes' && kind !== 'removed' && sceneId ? [sceneId] : [],
    )
    if (ids.length === 0) return
    setLit((current) => new Set([...current, ...ids]))
    const timer = setTimeout(() => {
      timers.current.delete(timer)
      setLit((current) => new Set([...current].filter((id) => !ids.includes(id))))
    }, LIT_MS)
    timers.current.add(timer)
  }, [plan])

  // Kept apart from the effect above, whose cleanup would run at each new plan and cancel timers
  // that still have to put scenes out.
  useEffect(() => {
    const pending = timers.current
    return () => {
      for (const timer of pending) clearTimeout(timer)
    }
  }, [])
  return lit
}
