/*
 * Turns a composed request into a project and launches it, keeping a busy flag and an error text
 * for the page. One abort controller per send ties the work to the life of the component: leaving
 * aborts it, and the abort is not reported as an error.
 */
import { useEffect, useRef, useState } from 'react'
import { isAbortError } from '@/base/failures'
import { newId } from '@/base/ids'
import { errorText } from '@/base/text-error'
import { CreationAgents } from '@/conversation/requests/creation-agents'
import { type ComposedRequest, createRequestProject } from '@/creation/home/start-request'
import { launchProjectFromHome, stageSettled } from './project-launch'

/**
 * Makes the project of a request and hands it to the agent, where there is one. What is still being made when home
 * is left stays closed.
 */
export function useRequestLaunch() {
  const [isSending, setIsSending] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const end = useRef<AbortController | null>(null)
  useEffect(() => () => end.current?.abort(), [])

  const send = async (composed: ComposedRequest) => {
    end.current = new AbortController()
    const { signal } = end.current
    const guard = { signal, assertCurrent: () => signal.throwIfAborted() }
    const projectId = newId()
    setIsSending(true)
    setError(null)
    try {
      const request = await createRequestProject(composed, projectId, guard)
      // The signal may have been aborted while the project was being made; without this check the
      // launch would go ahead after home is gone.
      guard.assertCurrent()
      // The project has been made by now, so there is nothing left to prepare and it reports at
      // once.
      const prepare = async (onDisk: () => void) => onDisk()
      const hasAgent = CreationAgents.getState().selected?.status === 'ready'
      await launchProjectFromHome({ projectId, fresh: true, prepare, request: hasAgent ? request : null })
      // Keeps isSending true until the stage has settled.
      await stageSettled()
    } catch (failure) {
      if (!isAbortError(failure)) setError(errorText(failure as Error))
    } finally {
      setIsSending(false)
    }
  }
  return { isSending, error, send }
}
