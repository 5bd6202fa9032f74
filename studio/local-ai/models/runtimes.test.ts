/*
 * Checks how several runtimes are summed up in one line, and that unloading waits for running work
 * and empties the list in spite of failures. The registry tests share the one store of the module,
 * so each has to leave it empty for the next.
 */
import { expect, test, vi } from 'vitest'
import type { LocalRuntimeRecord } from '../records'
import { LocalRuntimeStore, RuntimeRegistry, summarizeLocalModels } from './runtimes'

/**
 * An idle, ready runtime that can be unloaded; a case names only what differs from it.
 */
function runtime(fields: Partial<LocalRuntimeRecord> = {}): LocalRuntimeRecord {
  return {
    id: 'a',
    feature: 'tts',
    featureLabel: 'Voice',
    modelKey: 'small',
    modelLabel: 'Small',
    backend: 'unknown',
    state: 'ready',
    activeJobs: 0,
    loadedAt: 0,
    lastUsedAt: 0,
    unloadable: true,
    ...fields,
  }
}

const downloading = { state: 'loading', loadingPhase: 'downloading', loadedBytes: 5 } as const

// Each case pairs the records with the part of the summary that matters, as `toMatchObject`
// ignores fields that are not named.
test.each<[Partial<LocalRuntimeRecord>[], object | null]>([
  [[], null],
  [[{ modelLabel: '' }], { primaryLabel: 'Voice', state: 'ready', backendLabel: null, unloadableCount: 1 }],
  [
    [{}, { state: 'running', activeJobs: 2 }],
    { primaryLabel: '2 Local Models', state: 'running', activeJobs: 2 },
  ],
  [[{ state: 'error' }, { state: 'loading' }], { state: 'loading', loadingPhase: null }],
  [
    [{ ...downloading, loadingFromCache: true }, downloading],
    { loadingPhase: 'downloading', loadingFromCache: false, loadedBytes: 10 },
  ],
  [[downloading, { state: 'running' }], { state: 'running', loadingPhase: null, loadingFromCache: false }],
  [[{ backend: 'webgpu' }, {}], { backendLabel: 'WEBGPU' }],
  [[{ backend: 'webgpu' }, { backend: 'wasm' }], { backendLabel: 'Mixed' }],
])('sums up %j', (records, expected) => {
  // Keys come from the index, since the records all have the id 'a' and would replace one another
  // under it.
  const byId = Object.fromEntries(records.map((fields, index) => [`${index}`, runtime(fields)]))
  const summary = summarizeLocalModels(byId)
  if (expected) expect(summary).toMatchObject(expected)
  else expect(summary).toBeNull()
})

test('a model comes to the end of its work before it goes', async () => {
  // Unregisters the runtime itself, as the registry expects of a controller.
  const unload = vi.fn(async () => RuntimeRegistry.unregisterRuntime('a'))
  RuntimeRegistry.registerRuntime(runtime({ state: 'running', activeJobs: 1 }), { unload })
  const unloading = RuntimeRegistry.unloadRuntime('a')
  await Promise.resolve()
  expect(unload).not.toHaveBeenCalled()
  // This change of the store is what lets the waiting unload go on.
  RuntimeRegistry.updateRuntime('a', { state: 'ready', activeJobs: 0 })
  expect(await unloading).toBe(true)
  expect(unload).toHaveBeenCalledOnce()
})

test('unloading all clears the list even where a model refuses', async () => {
  const unload = vi.fn(async () => RuntimeRegistry.unregisterRuntime('a'))
  RuntimeRegistry.registerRuntime(runtime(), { unload })
  // This one rejects and never unregisters itself, so only the final clearing in `unloadAll` can
  // remove its record.
  RuntimeRegistry.registerRuntime(runtime({ id: 'b' }), { unload: () => Promise.reject(new Error('busy')) })
  RuntimeRegistry.registerRuntime(runtime({ id: 'c' }))
  // Without a controller there is nothing to unload, yet the record goes; that leaves two for
  // `unloadAll` to count.
  expect(await RuntimeRegistry.unloadRuntime('c')).toBe(false)
  expect(await RuntimeRegistry.unloadAll()).toBe(2)
  expect(unload).toHaveBeenCalledOnce()
  expect(LocalRuntimeStore.getState().runtimesById).toEqual({})
})
