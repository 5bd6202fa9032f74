import { z } from 'zod'
import { createStore } from '@/base/store'
import { keepValue, storedList } from '@/base/stored-value'
import { storedReason } from '@/base/text-error'
import { currentAccount, subscribeSession } from '@/storage/session'
import type { BackgroundTask } from '../records'

const taskSchema = z.object({
  key: z.string(),
  kind: z.string(),
  title: z.string(),
  projectId: z.string().nullable(),
  status: z.enum(['active', 'completed', 'failed', 'cancelled']),
  startedAt: z.number(),
  updatedAt: z.number(),
  finishedAt: z.number().optional(),
  delivered: z.boolean(),
  data: z.record(z.string(), z.unknown()),
  detail: z.string().optional(),
  error: z.unknown().transform(storedReason).optional(),
}) satisfies z.ZodType<BackgroundTask>

/** Beyond that, finished tasks that nobody dismisses leave the list from its end. */
const MOST_TASKS = 100

/** What the account has under way on this device, newest first. It outlives the page. */
export const TaskListStore = createStore<{ tasks: readonly BackgroundTask[] }>(() => ({ tasks: [] }))

/** Starts from what is stored, as another tab may have changed it. */
export function changeTasks(change: (tasks: readonly BackgroundTask[]) => readonly BackgroundTask[]): void {
  const before = readStoredTasks() ?? TaskListStore.getState().tasks
  const tasks = change(before).filter((task, at) => at < MOST_TASKS || isPending(task))
  TaskListStore.setState({ tasks })
  keepValue(storageKey(), tasks)
}

function isPending({ status, delivered }: BackgroundTask): boolean {
  return status === 'active' || (status === 'completed' && !delivered)
}

function storageKey(): string {
  return `quobrix-studio:background-tasks:${currentAccount()?.key ?? 'device'}`
}

function readStoredTasks(): BackgroundTask[] | null {
  return storedList(storageKey(), (task) => taskSchema.safeParse(task).data)
}

function readAgain(): void {
  TaskListStore.setState({ tasks: readStoredTasks() ?? [] })
}

if ('window' in globalThis) {
  readAgain()
  subscribeSession(readAgain)
  window.addEventListener('storage', ({ key }) => {
    if (key === storageKey()) readAgain()
  })
}
