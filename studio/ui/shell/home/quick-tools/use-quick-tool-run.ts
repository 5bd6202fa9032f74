/*
 * Runs a quick tool request and exposes its progress and error to the forms. The creation modules
 * are imported on the first run, and one service is then reused until the view goes away.
 */
import { useEffect, useRef, useState } from 'react'
import { isAbortError } from '@/base/failures'
import { errorText } from '@/base/text-error'
import type { ProjectCreationService } from '@/creation/home/quick-tools'
import type { QuickToolRequest } from '@/creation/records'
import { openWorkspaceScope } from '@/storage/session'
import { openProjectFromHome, stageSettled } from '../project-launch'

export interface QuickToolRun {
  running: boolean
  error: string | null
  /** `onStarted` comes once the project is on its way into the editor. */
  go(request: QuickToolRequest, onStarted?: () => void): Promise<void>
}

/** Runs quick tools as long as the view that uses it is shown. */
export function useQuickToolRun(): QuickToolRun {
  const service = useRef<ProjectCreationService | null>(null)
  const [running, setRunning] = useState(false)
  const [error, setError] = useState<string | null>(null)
  // The ref is read at unmount, not when the effect is set up, because the service is created
  // later, by a run.
  useEffect(() => () => service.current?.dispose(), [])

  const go = async (request: QuickToolRequest, onStarted?: () => void) => {
    setRunning(true)
    setError(null)
    try {
      const [{ ProjectCreationService, QuickToolRunner }, { keepLeftSetup }] = await Promise.all([
        import('@/creation/home/quick-tools'),
        import('@/creation/home/kept-setup'),
      ])
      // The left setup is kept before the project opens, and opening waits for it.
      service.current ??= new ProjectCreationService(async (projectId, fresh) => {
        await keepLeftSetup(projectId, openWorkspaceScope())
        await openProjectFromHome(projectId, fresh)
      })
      await new QuickToolRunner(service.current).run(request)
      // Comes before the wait for the stage, so `running` stays true while the editor settles.
      onStarted?.()
      await stageSettled()
    } catch (failure) {
      // An aborted run ends without a message.
      if (!isAbortError(failure)) setError(errorText(failure as Error))
    } finally {
      setRunning(false)
    }
  }
  return { running, error, go }
}
