/*
 * Runs the watcher of imports against the real stores, while the analysis and the look for the
 * models are mocks. Before each test the project holds one old item and the watcher starts;
 * afterwards it is stopped, which also clears the stored suggestion. Fake timers carry an import
 * past the watcher's wait, and then the test looks at the analysis call and the suggestion.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { StudioSettingsStore } from '@/base/settings'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { openAccount, openWorkspace } from '@/storage/session'
import { analyzeProjectMedia, MediaAnalysisStore } from './media-analysis'
import { probeLocalModels } from './models/setup'
import { prepareImportedMedia } from './prepare-imports'

// The rest of the module stays real, so the store read here is the one the watcher writes to. No
// saved analysis turns up as paused, which would hold back the imports.
vi.mock('./media-analysis', async (original) => ({
  ...(await original()),
  analyzeProjectMedia: vi.fn(),
  readAnalysisJob: async () => null,
}))
vi.mock('./models/setup', async (original) => ({ ...(await original()), probeLocalModels: vi.fn() }))

const media = (id: string, fields: Partial<MediaMetadata> = {}) =>
  ({ id, mimeType: 'video/mp4', duration: 20, fileSize: 1000, ...fields }) as MediaMetadata
const many = (count: number) => Array.from({ length: count }, (_, at) => media(`file-${at}`))
const suggested = () => MediaAnalysisStore.getState().suggested
const analyzed = vi.mocked(analyzeProjectMedia)

let stop: () => void

beforeEach(() => {
  vi.useFakeTimers()
  openAccount({ userId: 'me', realm: 'local', key: 'a'.repeat(64) })
  openWorkspace({ root: {} as FileSystemDirectoryHandle, workspaceId: 'workspace', name: 'Videos' })
  MediaLibraryStore.setState({ currentProjectId: 'film', isLoading: false })
  // Put in before the watcher subscribes, so this item does not count as new.
  MediaLibraryStore.getState().replaceMediaItems([media('old')])
  StudioSettingsStore.setState({ autoAnalyzeImports: true })
  vi.mocked(probeLocalModels).mockResolvedValue(true)
  stop = prepareImportedMedia('film')
})
afterEach(() => {
  stop()
  vi.useRealTimers()
  vi.clearAllMocks()
})

async function importMedia(...added: MediaMetadata[]): Promise<void> {
  // Each item is a store change of its own and starts the wait again; 1000 ms after the last one,
  // as long as SETTLED_MS, they are taken as one batch.
  for (const item of added) MediaLibraryStore.getState().prependMediaItem(item)
  await vi.advanceTimersByTimeAsync(1_000)
}

test('a few short clips are analysed unasked, sounds are left alone', async () => {
  await importMedia(...many(3), media('song', { mimeType: 'audio/mpeg' }))
  expect(analyzed).toHaveBeenCalledExactlyOnceWith(
    ...['film', expect.any(AbortController), ['file-0', 'file-1', 'file-2'], undefined, false],
  )
  expect(suggested()).toBeNull()
})

test.each([
  ['many files', many(11)],
  ['long films', [media('long', { duration: 301 })]],
])('%s are only offered', async (_, added) => {
  await importMedia(...added)
  expect(analyzed).not.toHaveBeenCalled()
  expect(suggested()).toMatchObject({ projectId: 'film', assetIds: added.map(({ id }) => id) })
})

test('nothing happens when the person wants none, or before the models are there', async () => {
  StudioSettingsStore.setState({ autoAnalyzeImports: false })
  // The watcher takes this file and drops it on finding the setting off, so turning that on again
  // does not bring it back.
  await importMedia(media('one'))
  StudioSettingsStore.setState({ autoAnalyzeImports: true })
  vi.mocked(probeLocalModels).mockResolvedValue(false)
  await importMedia(media('two'))
  expect(analyzed).not.toHaveBeenCalled()
  expect(suggested()).toBeNull()
})
