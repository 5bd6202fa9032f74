import { useEffect, useRef } from 'react'
import { scheduleBackgroundWork } from '@/base/background-work'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { RenderQueueStore, waitsForResume } from '@/media/export/queue-store'

/** The editor comes first. */
const RESTORE_DELAY_MS = 1_000

/** What was cut off when the studio closed waits until the person says so; they hear of it in its project. */
export function useHeldExports(projectId: string, isOpen: boolean): void {
  useEffect(() => {
    if (!isOpen) return
    // Brings back what was saved.
    const restore = async () => void (await import('@/media/export/render-queue'))
    scheduleBackgroundWork(restore, { priority: 'warm', delayMs: RESTORE_DELAY_MS })
  }, [isOpen])
  const names = useStore(RenderQueueStore, ({ jobs, isPaused }) =>
    jobs
      .filter((job) => job.projectId === projectId && !job.assistant && waitsForResume(job, isPaused))
      .map(({ fileName }) => fileName)
      .join(', '),
  )
  const told = useRef('')
  useEffect(() => {
    if (!isOpen || names === told.current) return
    told.current = names
    if (!names) return
    notices.warning(translate('export.ended.held', { name: names }), {
      description: translate('export.ended.heldWhy'),
      action: {
        label: translate('agentPanel.resumeQueue'),
        onClick: () => RenderQueueStore.getState().setPaused(false),
      },
      isLasting: true,
    })
  }, [isOpen, names])
}
