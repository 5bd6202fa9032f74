/*
 * Keeps a list of hosted tasks and polls until each is finished and delivered. Kinds register
 * handlers, and one timer runs rounds that check active tasks and deliver completed ones whose
 * project is open. Registering, retrying, a session change or a project change brings the next
 * round forward. Rounds may overlap, so `underCheck` and `underDelivery` hold the keys being
 * worked on, and code reads a task again after each wait because it may have changed or gone.
 */
import type { Reason } from '@quobrix/desktop-bridge/reason'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { errorText, newReason, reasonOf } from '@/base/text-error'
import { translate } from '@/base/translate'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { currentAccount, subscribeSession } from '@/storage/session'
import type { BackgroundTask } from '../records'
import { changeTasks, TaskListStore } from './task-list'
import { taskPlacementOf } from './task-placement'

interface TaskResult {
  status: 'completed' | 'failed' | 'cancelled'
  error?: Reason
  /** Added to the data of the task. */
  data?: Record<string, unknown>
}

interface TaskHandler {
  /** How the work stands; `unknown` when the service has never heard of it. */
  check(task: BackgroundTask, signal: AbortSignal): Promise<TaskResult | 'running' | 'unknown'>
  /** Puts the result into the open project; false when it has to wait. */
  deliver?(task: BackgroundTask): Promise<boolean>
  /** Shows a result. */
  open?(task: BackgroundTask): void
  cancel?(task: BackgroundTask): Promise<void>
  /** Asks the service for the same work again. */
  retry?(task: BackgroundTask): Promise<void>
}

interface NewTask extends Pick<BackgroundTask, 'key' | 'kind' | 'title' | 'projectId'> {
  status?: BackgroundTask['status']
  startedAt?: number
  data?: Record<string, unknown>
}

/**
 * Counted from the end of a round, so a slow check delays the next one.
 */
const CHECK_EVERY_MS = 5_000
/** After that the request of work that the service doesn't know is lost. */
const UNKNOWN_WORK_LIMIT_MS = 10 * 60_000

const log = createLogger('BackgroundTasks')

const handlers = new Map<string, TaskHandler>()
const underCheck = new Set<string>()
const underDelivery = new Set<string>()
/**
 * The single pending timer; scheduling replaces it, so at most one round is waiting.
 */
let nextRound: ReturnType<typeof setTimeout> | undefined

/** Once a kind; tasks of an earlier visit are looked after from then on. */
export function registerTaskKind(kind: string, handler: TaskHandler): void {
  handlers.set(kind, handler)
  lookAfterTasksIn(0)
}

/** Hosted work that goes on while the editor is closed, until its result is in the project that asked for it. */
export const BackgroundTaskRegistry = {
  /** A known key keeps its task and takes the title and the data. */
  register({ key, kind, title, projectId, data = {}, ...start }: NewTask): void {
    const now = Date.now()
    const status = start.status ?? 'active'
    changeTasks((tasks) => {
      if (tasks.some((task) => task.key === key)) {
        // Status and start time of the new call are ignored, so this does not revive a failed
        // task. Data {a: 1, b: 1} given {b: 2} becomes {a: 1, b: 2}, and a project once set stays.
        return replaceTask(tasks, key, (task) => ({
          ...task,
          title,
          data: { ...task.data, ...data },
          projectId: task.projectId ?? projectId,
        }))
      }
      const times = {
        startedAt: start.startedAt ?? now,
        updatedAt: now,
        ...(status !== 'active' && { finishedAt: now }),
      }
      // New tasks go to the front, so the list runs from the latest registered to the oldest.
      return [{ key, kind, title, projectId, status, ...times, delivered: false, data }, ...tasks]
    })
    lookAfterTasksIn(0)
  },
  get: findTask,
  list: (): readonly BackgroundTask[] => TaskListStore.getState().tasks,
  update: updateTask,
  remove(key: string): void {
    changeTasks((tasks) => tasks.filter((task) => task.key !== key))
  },
  placementOf: taskPlacementOf,
  canCancel(key: string): boolean {
    const task = findTask(key)
    return task?.status === 'active' && handlers.get(task.kind)?.cancel !== undefined
  },
  /** Rejects when the service goes on. */
  async cancel(key: string): Promise<void> {
    const task = findTask(key)
    if (task?.status !== 'active') return
    await handlers.get(task.kind)?.cancel?.(task)
    // A check may have finished the task during the wait, and that result must not be overwritten.
    // If the handler rejects, this line is not reached and the task stays active.
    if (findTask(key)?.status === 'active') finishTask(key, { status: 'cancelled' })
  },
  canShow(key: string): boolean {
    const task = findTask(key)
    return task?.status === 'completed' && handlers.get(task.kind)?.open !== undefined
  },
  show(key: string): void {
    const task = findTask(key)
    if (task) handlers.get(task.kind)?.open?.(task)
  },
  canRetry(key: string): boolean {
    const task = findTask(key)
    return task?.status === 'failed' && handlers.get(task.kind)?.retry !== undefined
  },
  async retry(key: string): Promise<void> {
    const task = findTask(key)
    if (task?.status !== 'failed') return
    const now = Date.now()
    // The undefined values are deliberate: spread over the task, they wipe the old end and error.
    const renewed = { status: 'active', startedAt: now, finishedAt: undefined, error: undefined } as const
    updateTask(key, { ...renewed, detail: undefined })
    // Until it is asked for again, a check would find the old failure.
    underCheck.add(key)
    try {
      // The handler gets the task as it was read before the renewal, still marked failed.
      await handlers.get(task.kind)?.retry?.(task)
    } catch (error) {
      finishTask(key, { status: 'failed', error: reasonOf(error) })
    } finally {
      underCheck.delete(key)
    }
    lookAfterTasksIn(0)
  },
  /** Takes a finished task off the list. */
  dismiss(key: string): void {
    if (findTask(key)?.status !== 'active') BackgroundTaskRegistry.remove(key)
  },
  subscribe: (listener: () => void): (() => void) => TaskListStore.subscribe(listener),
}

/**
 * Work without a project belongs nowhere in particular, so it never counts as elsewhere.
 */
export function isTaskElsewhere({ projectId }: BackgroundTask, openProjectId: string | null): boolean {
  return projectId !== null && projectId !== openProjectId
}

function findTask(key: string): BackgroundTask | undefined {
  return TaskListStore.getState().tasks.find((task) => task.key === key)
}

/**
 * Merges one level deep: passing `data` replaces all of it, so callers spread the old data in. An
 * unknown key changes no task.
 */
function updateTask(key: string, changes: Partial<Omit<BackgroundTask, 'key' | 'kind'>>): void {
  changeTasks((tasks) => replaceTask(tasks, key, (task) => ({ ...task, ...changes, updatedAt: Date.now() })))
}

function replaceTask(
  tasks: readonly BackgroundTask[],
  key: string,
  change: (task: BackgroundTask) => BackgroundTask,
): BackgroundTask[] {
  return tasks.map((task) => (task.key === key ? change(task) : task))
}

function lookAfterTasksIn(delayMs: number): void {
  clearTimeout(nextRound)
  nextRound = setTimeout(lookAfterTasks, delayMs)
}

async function lookAfterTasks(): Promise<void> {
  const signal = currentAccount()?.signal
  // An ended session stops the polling without a new timer; the session subscription below starts
  // it again.
  if (signal?.aborted) return
  // Active tasks of an unregistered kind are left out, so they alone do not keep the timer going;
  // registering their kind starts a round.
  const isWaiting = (task: BackgroundTask) =>
    (task.status === 'active' && handlers.has(task.kind)) || canDeliver(task)
  const waiting = BackgroundTaskRegistry.list().filter(isWaiting)
  await Promise.all(
    waiting.map((task) => (task.status === 'active' ? checkTask(task) : deliverTask(task.key))),
  )
  // Asked afresh, because the checks may have finished tasks or left a result undelivered.
  if (BackgroundTaskRegistry.list().some(isWaiting)) lookAfterTasksIn(CHECK_EVERY_MS)
}

async function checkTask(task: BackgroundTask): Promise<void> {
  const { key, kind } = task
  const handler = handlers.get(kind)
  if (!handler || underCheck.has(key)) return
  // Without an account the handler still gets a signal, one that never aborts.
  const signal = currentAccount()?.signal ?? new AbortController().signal
  underCheck.add(key)
  try {
    const result = await handler.check(task, signal)
    // While the check was waiting, the session may have ended or the task been cancelled or
    // removed; a late answer is then dropped.
    if (signal.aborted || findTask(key)?.status !== 'active') return
    if (typeof result === 'object') {
      finishTask(key, result)
      if (result.status === 'completed') await announce(key)
    } else if (result === 'unknown' && Date.now() - task.startedAt > UNKNOWN_WORK_LIMIT_MS) {
      finishTask(key, { status: 'failed', error: newReason('errors.neverReached') })
    } else {
      updateTask(key, {})
    }
  } catch (error) {
    if (signal.aborted) return
    log.warn('Background task check failed', { kind, error })
    // An error of the check says nothing about the work itself, so the task stays active for the
    // next round; only `updatedAt` changes.
    updateTask(key, {})
  } finally {
    underCheck.delete(key)
  }
}

function finishTask(key: string, { status, error, data }: TaskResult): void {
  const task = findTask(key)
  // The result's data is added to the old, so fields such as an avatar's `source` survive. A
  // result without an error clears an earlier one.
  if (task) updateTask(key, { status, error, finishedAt: Date.now(), data: { ...task.data, ...data } })
}

const canDeliver = (task: BackgroundTask): boolean => deliveryOf(task) !== undefined

/**
 * Gives the handler only for completed, undelivered work of the open project. Work with a null
 * project is never delivered.
 */
function deliveryOf({ kind, status, delivered, projectId }: BackgroundTask): TaskHandler['deliver'] {
  const isOpen = projectId !== null && projectId === MediaLibraryStore.getState().currentProjectId
  return status === 'completed' && !delivered && isOpen ? handlers.get(kind)?.deliver : undefined
}

async function deliverTask(key: string): Promise<void> {
  const task = findTask(key)
  const deliver = task && deliveryOf(task)
  if (!deliver || underDelivery.has(key)) return
  underDelivery.add(key)
  try {
    // False means not yet: the task stays undelivered and a later round tries again.
    if (await deliver(task)) updateTask(key, { delivered: true, error: undefined })
  } catch (error) {
    const reason = reasonOf(error)
    log.warn('Background task results could not be delivered', { kind: task.kind, error: reason.message })
    // Writes the reason only when it is new, so a failure repeated every round does not touch the
    // store each time.
    if (findTask(key)?.error?.message !== reason.message) updateTask(key, { error: reason })
  } finally {
    underDelivery.delete(key)
  }
}

/** Tells that the work is ready, after the first try to put it into its project. */
async function announce(key: string): Promise<void> {
  await deliverTask(key)
  const task = findTask(key)
  if (!task) return
  const { title, projectId, delivered, error } = task
  const handler = handlers.get(task.kind)
  const isElsewhere = isTaskElsewhere(task, MediaLibraryStore.getState().currentProjectId)
  // The project is open and the first delivery did not succeed, so success would be the wrong
  // message. Later rounds go on trying, but do not announce again.
  if (!isElsewhere && projectId && handler?.deliver && !delivered) {
    const keepsTrying = translate('backgroundTasks.keepsTrying')
    notices.error(
      translate('backgroundTasks.readyNotAdded', {
        title,
      }),
      { description: error ? `${errorText(error)} ${keepsTrying}` : keepsTrying },
    )
    return
  }
  const show = { label: translate('backgroundTasks.show'), onClick: () => BackgroundTaskRegistry.show(key) }
  const whereItLands = isElsewhere
    ? translate('backgroundTasks.openProject')
    : translate('backgroundTasks.savedToAssets')
  notices.success(translate('backgroundTasks.readyTitle', { title }), {
    ...(handler?.deliver && { description: whereItLands }),
    ...(!isElsewhere && handler?.open && { action: show }),
  })
}

subscribeSession(() => lookAfterTasksIn(0))
MediaLibraryStore.subscribe(({ currentProjectId }, previous) => {
  // The media store changes for many reasons, but only another open project can make waiting
  // results deliverable.
  if (currentProjectId !== previous.currentProjectId) lookAfterTasksIn(0)
})
