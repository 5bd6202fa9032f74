import { useEffect, useEffectEvent } from 'react'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { RenderQueueStore } from '@/media/export/queue-store'
import type { RenderQueueJob } from '@/media/records'
import { leftOutItems } from '@/ui/panels/export/left-out-items'
import { registerLeaveBlocker } from '../home/leave-blockers'

/** Percent of the export that runs now; null without one. */
export function useExportProgress(): number | null {
  return useStore(RenderQueueStore, ({ jobs }) => jobs.find(isRunning)?.progress ?? null)
}

/** An export ends when its project is left, so that is asked first; its own end is told unless `isShown`. */
export function useRunningExport(isShown: boolean, show: () => void): void {
  const isBusy = useStore(RenderQueueStore, ({ jobs }) => jobs.some(isRunning))
  useEffect(() => {
    if (!isBusy) return
    return registerLeaveBlocker({
      id: 'export',
      outlivesSequence: true,
      title: translate('export.leave.title', { defaultValue: 'An export is running' }),
      description: translate('export.leave.description', {
        defaultValue: 'It stops as soon as another project opens.',
      }),
    })
  }, [isBusy])

  const tell = useEffectEvent((job: RenderQueueJob) => {
    if (isShown || job.assistant) return
    const action = { label: translate('export.ended.show', { defaultValue: 'Show' }), onClick: show }
    const name = job.output?.fileName ?? job.fileName
    if (job.status === 'completed') {
      const title = translate('export.ended.done', { defaultValue: '“{{name}}” is ready', name })
      const leftOut = leftOutItems(job)
      if (leftOut.length === 0) notices.success(title, { action })
      else {
        const names = [...new Set(leftOut.map(({ label }) => label))].join(', ')
        notices.warning(title, { description: `${translate('export.dialog.leftOut')} ${names}`, action })
      }
    } else if (job.status === 'failed') {
      const title = translate('export.ended.failed', {
        defaultValue: '“{{name}}” could not be exported',
        name,
      })
      notices.error(title, { description: job.error, action })
    }
  })
  useEffect(
    () =>
      RenderQueueStore.subscribe(({ jobs }, previous) => {
        const running = new Set(previous.jobs.filter(isRunning).map(({ id }) => id))
        for (const job of jobs) if (running.has(job.id) && !isRunning(job)) tell(job)
      }),
    [],
  )
}

function isRunning({ status }: RenderQueueJob): boolean {
  return status === 'rendering'
}
