/*
 * Lists the background tasks and keeps their running times current. The registry is the source of
 * the tasks, and `useBackgroundTasks` renders again when it reports a change. One clock from
 * `useSeconds` serves all the rows and ticks only while some task is active.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { BackgroundTaskRegistry } from '@/creation/generation/background-tasks'
import type { BackgroundTask } from '@/creation/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { BackgroundTaskRow } from './background-task-row'
import './background-tasks.css'

export function useBackgroundTasks(): readonly BackgroundTask[] {
  // Both are passed without their object, so they must not rely on `this`. `list` has to return
  // the same array until something changes, or React would keep rendering.
  return useSyncExternalStore(BackgroundTaskRegistry.subscribe, BackgroundTaskRegistry.list)
}

/** What runs on the hosted services or has come of it. */
export function BackgroundTasksList() {
  const translate = useTranslate()
  const tasks = useBackgroundTasks()
  const now = useSeconds(tasks.some(({ status }) => status === 'active'))
  return (
    <section className="quobrix-tasks">
      <h2>{translate('backgroundTasks.title')}</h2>
      <p>{translate('backgroundTasks.note')}</p>
      <ul className="quobrix-task-rows">
        {tasks.map((task) => (
          <BackgroundTaskRow key={task.key} task={task} now={now} />
        ))}
      </ul>
    </section>
  )
}

/** The time, anew each second while it runs. */
export function useSeconds(isRunning: boolean): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!isRunning) return
    // While stopped, `now` keeps its last value, which may be old; this brings it up to date
    // without waiting a second for the first tick.
    setNow(Date.now())
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [isRunning])
  return now
}
