/*
 * Follows the render queue for the editor: how far the running export is, a question before
 * leaving while one runs, and a notice when one ends. Only jobs in status 'rendering' count as
 * running.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { RenderQueueStore } from '@/media/export/queue-store'
import type { RenderQueueJob } from '@/media/records'
import { leftOutLines } from '@/ui/panels/export/left-out-lines'
import { saveCopyOfExport } from '@/ui/panels/export/save-copy'
import { registerLeaveBlocker } from '../home/leave-blockers'

/** The list of exports has them all. */
const TOLD_LINES = 3

/** Percent of the export that runs now; null without one. */
export function useExportProgress(): number | null {
  return useStore(RenderQueueStore, ({ jobs }) => jobs.find(isRunning)?.progress ?? null)
}

/**
 * An export ends when its project is left, so that is asked first; its own end is told unless `isShown`. Answers
 * whether a film waits that the person has neither seen in the list nor saved.
 */
export function useRunningExport(isShown: boolean, show: () => void): { readonly current: boolean } {
  // A ref and not state: a change does not draw the component again, and the caller reads
  // `current` when it needs the answer.
  const hasNewFilm = useRef(false)
  useEffect(() => {
    if (isShown) hasNewFilm.current = false
  }, [isShown])
  const isBusy = useStore(RenderQueueStore, ({ jobs }) => jobs.some(isRunning))
  useEffect(() => {
    if (!isBusy) return
    // The returned function serves as the effect's cleanup, so the question goes away when the
    // export ends or the component unmounts.
    return registerLeaveBlocker({
      id: 'export',
      outlivesSequence: true,
      title: translate('export.leave.title'),
      description: translate('export.leave.description'),
    })
  }, [isBusy])

  // An effect event sees the latest `isShown` and `show`, although the subscription that calls it
  // is made only once.
  const tell = useEffectEvent((job: RenderQueueJob) => {
    if (isShown || job.assistant) return
    const name = job.output?.fileName ?? job.fileName
    if (job.status === 'completed') {
      const title = translate('export.ended.done', { name })
      hasNewFilm.current = true
      const save = () => {
        hasNewFilm.current = false
        void saveCopyOfExport(job)
      }
      const answer = {
        action: { label: translate('export.dialog.download'), onClick: save },
        isLasting: true,
      }
      const lines = leftOutLines(job).map(({ label, reason }) => `${label}: ${reason}`)
      if (lines.length === 0) notices.success(title, answer)
      else {
        // Five lines are told as the first three and an ellipsis; exactly three are told without
        // one.
        const more = lines.length > TOLD_LINES ? ['…'] : []
        const told = [translate('export.dialog.leftOut'), ...lines.slice(0, TOLD_LINES), ...more]
        notices.warning(title, { description: told.join('\n'), ...answer })
      }
    } else if (job.status === 'failed') {
      const title = translate('export.ended.failed', {
        name,
      })
      const action = { label: translate('export.ended.show'), onClick: show }
      notices.error(title, { description: job.error && errorText(job.error), action })
    }
  })
  useEffect(
    () =>
      RenderQueueStore.subscribe(({ jobs }, previous) => {
        const running = new Set(previous.jobs.filter(isRunning).map(({ id }) => id))
        // Tells of a job only when it passes from rendering to another status, so exports that had
        // ended earlier are not announced again. A job that is removed while rendering is no
        // longer in `jobs` and is not told.
        for (const job of jobs) if (running.has(job.id) && !isRunning(job)) tell(job)
      }),
    [],
  )
  return hasNewFilm
}

function isRunning({ status }: RenderQueueJob): boolean {
  return status === 'rendering'
}
