/*
 * Keeps the list of loaded models in a store, along with the means to unload them, and sums the
 * list up for display. Records live in the store, where subscribers see each change, while
 * controllers stay in a map beside it under the same ids. Unloading waits on the store until the
 * runtime is no longer running, then hands over to its controller. The summary is computed from
 * the records alone.
 */
import { createStore } from '@/base/store'
import type { LocalRuntimeRecord } from '../records'

type RuntimesById = Readonly<Record<string, LocalRuntimeRecord>>

interface RuntimeController {
  /** Frees the model and unregisters its runtime. */
  unload(): Promise<void>
}

interface LocalModelSummary {
  totalRuntimes: number
  totalEstimatedBytes: number
  activeJobs: number
  state: LocalRuntimeRecord['state']
  loadingPhase: 'downloading' | 'preparing' | null
  loadingFromCache: boolean
  loadedBytes: number
  backendLabel: string | null
  primaryLabel: string
  unloadableCount: number
}

/** The models that are loaded on this page. */
export const LocalRuntimeStore = createStore<{ runtimesById: RuntimesById }>(() => ({ runtimesById: {} }))

const controllers = new Map<string, RuntimeController>()

/** Every model on the page registers here when it begins to load, so that the person sees and can unload it. */
export const RuntimeRegistry = {
  registerRuntime(record: LocalRuntimeRecord, controller?: RuntimeController): void {
    // Comes before the store changes, so that a subscriber told of the new record can already
    // unload it.
    if (controller) controllers.set(record.id, controller)
    changeRuntimes((runtimes) => ({ ...runtimes, [record.id]: record }))
  },
  updateRuntime(id: string, patch: Partial<Omit<LocalRuntimeRecord, 'id'>>): void {
    changeRuntimes((runtimes) => {
      // An id that is not listed leaves the list as it is, so a late report cannot bring back a
      // runtime that was unregistered.
      const record = runtimes[id]
      return record ? { ...runtimes, [id]: { ...record, ...patch } } : runtimes
    })
  },
  unregisterRuntime(id: string): void {
    controllers.delete(id)
    changeRuntimes(({ [id]: _removed, ...others }) => others)
  },
  /** False when the runtime had nothing to unload. */
  async unloadRuntime(id: string): Promise<boolean> {
    const controller = controllers.get(id)
    if (!controller) {
      RuntimeRegistry.unregisterRuntime(id)
      return false
    }
    await whenIdle(id)
    // The wait gives others time to act. If another call has unloaded the runtime meanwhile, or a
    // new controller has taken the id, this call leaves it alone.
    if (controllers.get(id) !== controller) return true
    // Removed before the unload is awaited, so that a second call cannot start the same unload
    // again.
    controllers.delete(id)
    await controller.unload()
    return true
  },
  /** Answers how many there were; those that fail to unload leave the list too. */
  async unloadAll(): Promise<number> {
    const ids = Object.keys(LocalRuntimeStore.getState().runtimesById)
    // One rejection must not keep the rest from being unloaded, nor the list from being cleared
    // below.
    await Promise.allSettled(ids.map((id) => RuntimeRegistry.unloadRuntime(id)))
    LocalRuntimeStore.setState({ runtimesById: {} })
    return ids.length
  },
}

/** What a model is working on comes to its end first; one that still loads may go at once. */
function whenIdle(id: string): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      // Any other state resolves the wait, and so does a record that has left the list.
      if (LocalRuntimeStore.getState().runtimesById[id]?.state === 'running') return
      stopFollowing()
      resolve()
    }
    const stopFollowing = LocalRuntimeStore.subscribe(look)
    // Looks once directly, since an idle runtime may see no further change. It has to follow the
    // subscription, because `look` calls `stopFollowing`.
    look()
  })
}

/** All loaded models in one line; null without any. */
export function summarizeLocalModels(runtimesById: RuntimesById): LocalModelSummary | null {
  const runtimes = Object.values(runtimesById)
  const [first] = runtimes
  if (!first) return null
  const states = new Set(runtimes.map(({ state }) => state))
  // The order is the precedence: one running model outweighs any that load, and a loading one
  // outweighs a failed one. Ready remains when none of the three occurs.
  const state = (['running', 'loading', 'error'] as const).find((one) => states.has(one)) ?? 'ready'
  const loading = runtimes.filter((runtime) => runtime.state === 'loading')
  const downloading = loading.filter(({ loadingPhase }) => loadingPhase === 'downloading')
  // Phases count only while the summary itself says loading; beside a running model a download is
  // not mentioned.
  const isDownloading = state === 'loading' && downloading.length > 0
  const isPreparing = state === 'loading' && loading.some(({ loadingPhase }) => loadingPhase === 'preparing')
  return {
    totalRuntimes: runtimes.length,
    totalEstimatedBytes: sumOf(runtimes, ({ estimatedBytes }) => estimatedBytes),
    activeJobs: sumOf(runtimes, ({ activeJobs }) => activeJobs),
    state,
    loadingPhase: isDownloading ? 'downloading' : isPreparing ? 'preparing' : null,
    loadingFromCache: isDownloading && downloading.every(({ loadingFromCache }) => loadingFromCache),
    loadedBytes: sumOf(loading, ({ loadedBytes }) => loadedBytes),
    backendLabel: backendLabelOf(runtimes),
    primaryLabel:
      runtimes.length === 1
        ? `${first.featureLabel} ${first.modelLabel ?? ''}`.trim()
        : `${runtimes.length} Local Models`,
    unloadableCount: runtimes.filter(({ unloadable }) => unloadable).length,
  }
}

function changeRuntimes(change: (runtimes: RuntimesById) => RuntimesById): void {
  LocalRuntimeStore.setState(({ runtimesById }) => ({ runtimesById: change(runtimesById) }))
}

function sumOf(
  runtimes: readonly LocalRuntimeRecord[],
  read: (runtime: LocalRuntimeRecord) => number | undefined,
): number {
  // Sizes that a record does not know count as 0.
  return runtimes.reduce((sum, runtime) => sum + (read(runtime) ?? 0), 0)
}

function backendLabelOf(runtimes: readonly LocalRuntimeRecord[]): string | null {
  const backends = new Set(runtimes.map(({ backend }) => backend))
  // A backend not yet known does not count: webgpu beside unknown gives 'WEBGPU', webgpu beside
  // wasm 'Mixed', and unknown alone null.
  backends.delete('unknown')
  const [only] = backends
  return backends.size > 1 ? 'Mixed' : (only?.toUpperCase() ?? null)
}
