import { useEffect, useEffectEvent } from 'react'
import { scheduleIdleTask } from '@/base/background-work'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { StudioSettingsStore } from '@/base/settings'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { isSessionClosing, registerSessionSaver } from '@/storage/session-switch'
import { ENSURE_TOASTER } from '../start/notice-toasts'
import { storageFailureText } from '../start/storage-failure'

const SAVE_AFTER_MS = 2_000
const RETRY_AFTER_MS = 10_000
const LONGEST_IDLE_WAIT_MS = 1_000
const MINUTE_MS = 60_000
const LONGEST_NAME = 40

const log = createLogger('AutoSave')

interface AutoSaveOptions {
  isDirty: boolean
  /** Settles when the save has finished. */
  onSave(): Promise<void>
  enabled?: boolean
}

/** Saves about two seconds after a change, in idle time, and tries on while the project stays dirty. */
export function useAutoSave({ isDirty, onSave, enabled = true }: AutoSaveOptions): void {
  const intervalMinutes = useStore(StudioSettingsStore, (state) => state.autoSaveInterval)
  const save = useEffectEvent(onSave)
  useEffect(() => {
    if (!isDirty) hasFailed = false // the person may have saved by hand
    if (!isDirty || !enabled || intervalMinutes === 0 || isSessionClosing()) return
    return startAutoSave(intervalMinutes, () => save())
  }, [isDirty, enabled, intervalMinutes])
}

/** They outlive the arming: saves never overlap, and a run of failures is told once. */
let isSaving = false
let hasFailed = false

/** The answer ends it, as does leaving the account or workspace. */
export function startAutoSave(intervalMinutes: number, onSave: () => Promise<void>): () => void {
  let isStopped = false
  let cancelDelayed = () => {}
  let cancelIdle: (() => void) | null = null

  const attemptAfter = (delayMs: number) => {
    cancelDelayed()
    const timer = setTimeout(attempt, delayMs)
    cancelDelayed = () => clearTimeout(timer)
  }
  const attempt = () => {
    if (isStopped || isSessionClosing() || cancelIdle) return
    if (isSaving) attemptAfter(SAVE_AFTER_MS)
    else cancelIdle = scheduleIdleTask(() => void save(), 0, LONGEST_IDLE_WAIT_MS)
  }
  const save = async () => {
    cancelIdle = null
    if (isStopped || isSaving || isSessionClosing()) return
    isSaving = true
    const event = log.startEvent('save')
    event.set('interval_min', intervalMinutes)
    try {
      await onSave()
      event.success()
      hasFailed = false
    } catch (error) {
      event.failure(error)
      if (!isStopped && !isSessionClosing() && !hasFailed) {
        notices.error(translate('editor.autoSave.failed'), { description: storageFailureText(error) })
      }
      hasFailed = true
    }
    isSaving = false
    if (!isStopped) attemptAfter(hasFailed ? RETRY_AFTER_MS : SAVE_AFTER_MS)
  }

  attemptAfter(SAVE_AFTER_MS)
  const repeating = setInterval(attempt, intervalMinutes * MINUTE_MS)
  const stop = () => {
    isStopped = true
    cancelDelayed()
    clearInterval(repeating)
    cancelIdle?.()
  }
  const unregister = registerSessionSaver({ stop })
  return () => {
    stop()
    unregister()
  }
}

interface LeftProject {
  name: string
  flush(): Promise<void>
  /** The latest try. */
  save: Promise<void>
  /** From the savers of the session. */
  unregister(): void
}

/** Whose last changes are not on disk yet. */
const leftProjects = new Map<string, LeftProject>()

/** Keeps the changes of a project that was left until they are saved. */
export async function saveLeftProject(
  projectId: string,
  name: string,
  flush: () => Promise<void>,
): Promise<void> {
  leftProjects.get(projectId)?.unregister()
  const unregister = registerSessionSaver({ flush: () => finishLeftProject(projectId) })
  leftProjects.set(projectId, { name, flush, save: Promise.resolve(), unregister })
  await saveOrTell(projectId)
}

/** Ask before the project is read again: rejects while its last changes cannot be saved. */
export async function finishLeftProject(projectId: string): Promise<void> {
  const left = leftProjects.get(projectId)
  await left?.save.catch(() => trySave(projectId, left))
}

async function saveOrTell(projectId: string): Promise<void> {
  const left = leftProjects.get(projectId)
  if (!left) return
  try {
    await trySave(projectId, left)
  } catch (error) {
    if (isSessionClosing()) return
    log.error('Failed to save the project that was left:', error)
    // Opening it has failed as well then, and says so.
    if (CurrentProjectStore.getState().currentProject?.id === projectId) return
    const { toast } = await loadToasts()
    toast.error(translate('projectTabs.saveFailed', { name: shortName(left.name) }), {
      id: toastId(projectId),
      description: storageFailureText(error),
      duration: Number.POSITIVE_INFINITY,
      action: { label: translate('common.retry'), onClick: () => void saveOrTell(projectId) },
    })
  }
}

function trySave(projectId: string, left: LeftProject): Promise<void> {
  left.save = left.flush().then(async () => {
    left.unregister()
    if (leftProjects.get(projectId) === left) leftProjects.delete(projectId)
    const { toast } = await loadToasts()
    toast.dismiss(toastId(projectId))
  })
  return left.save
}

function loadToasts() {
  dispatchEvent(new Event(ENSURE_TOASTER))
  return import('sonner')
}

function toastId(projectId: string): string {
  return `left-project:${projectId}`
}

function shortName(name: string): string {
  return name.length > LONGEST_NAME ? `${name.slice(0, LONGEST_NAME - 1).trimEnd()}…` : name
}
