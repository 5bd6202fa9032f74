/*
 * Starts an untitled project without a form and reports creations that fail. The id is made before
 * the project, so the launch from home can be given it while creation is still to run as its
 * prepare step. Inside the editor, creation comes first and the route changes afterwards.
 */
import { useNavigate, useParams } from '@tanstack/react-router'
import { useRef, useState } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { errorText, newReason, reasonOf, TextError } from '@/base/text-error'
import { translate } from '@/base/translate'
import { DEFAULT_CANVAS } from '@/document/values/default-canvas'
import { createProject } from '@/storage/workspace/project-list'
import { launchProjectFromHome, stageSettled } from './project-launch'

const log = createLogger('NewProject')

/** An untitled project with the usual settings, open as soon as it is there. One start at a time. */
export function useStartBlankProject(): { start(): Promise<void>; creating: boolean } {
  const navigate = useNavigate()
  // A non-strict lookup reads the parameters of whichever route is active; a projectId among them
  // is taken to mean the editor.
  const isInEditor = useParams({ strict: false }).projectId !== undefined
  // The ref changes at once, whereas the state is seen only after a render. Two clicks in quick
  // succession would both get past a check of the state.
  const isRunning = useRef(false)
  const [creating, setCreating] = useState(false)

  const start = async () => {
    if (isRunning.current) return
    isRunning.current = true
    setCreating(true)
    const projectId = newId()
    const create = async () => {
      const name = translate('projects.form.untitledName')
      const { success, project, error } = await createProject(
        { name, description: '', ...DEFAULT_CANVAS },
        projectId,
      )
      if (!success || !project) throw new TextError(error ?? newReason('errors.projectNotMade'))
    }
    try {
      // Inside the try, so a sidebar that fails to load ends the start and is reported before a
      // project is made.
      if (getDesktopBridge()?.agents) await openAssistantSidebar()
      if (isInEditor) {
        await create()
        await navigate({ to: '/editor/$projectId', params: { projectId } })
      } else {
        await launchProjectFromHome({ projectId, fresh: true, prepare: create, request: null })
        await stageSettled()
      }
    } catch (error) {
      reportFailedCreation(error)
    } finally {
      isRunning.current = false
      setCreating(false)
    }
  }
  return { start, creating }
}

/**
 * The raw error goes to the log; the person gets its readable reason, with the general advice to
 * try again handed along as the second text.
 */
export function reportFailedCreation(error: unknown): void {
  log.error('Failed to create project:', error)
  const description = errorText(reasonOf(error), translate('projects.tryAgain'))
  notices.error(translate('projects.toasts.createFailed'), { description })
}

async function openAssistantSidebar(): Promise<void> {
  // Imported on demand, so that loading this module doesn't pull in the editor's layout store.
  const { EditorLayoutStore } = await import('../editor/layout-store')
  EditorLayoutStore.getState().setAssistantSidebarOpen(true)
}
