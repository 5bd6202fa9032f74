import { expect, test, vi } from 'vitest'
import { analyzeProjectMedia, MOST_FILES } from '@/local-ai/media-analysis'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaAnalysisJob, MediaMetadata } from '@/storage/records'
import { analyzeLibrary } from './analysis-actions'

// The rest of the module stays real, so the test and the code under test share one MOST_FILES.
vi.mock('@/local-ai/media-analysis', async (original) => ({
  ...(await original()),
  analyzeProjectMedia: vi.fn(),
}))

test('a library of any size is analysed, batch by batch', async () => {
  const analyzed = vi
    .mocked(analyzeProjectMedia)
    .mockImplementation(async (_project, _controller, ids = []) => {
      return { entries: ids.map((assetId) => ({ assetId, status: 'ready' })) } as object as MediaAnalysisJob
    })
  // One more than two full batches, so a third must carry a single picture. The song added below
  // must reach none of them.
  const pictures = Array.from({ length: 2 * MOST_FILES + 1 }, (_, at) => `picture-${at}`)
  MediaLibraryStore.setState({ currentProjectId: 'film' })
  MediaLibraryStore.getState().replaceMediaItems([
    { id: 'song', mimeType: 'audio/mpeg' },
    ...pictures.map((id) => ({ id, mimeType: 'image/png' })),
  ] as object[] as MediaMetadata[])
  await analyzeLibrary()
  const batches = analyzed.mock.calls.map(([, , ids = []]) => ids)
  expect(batches.map(({ length }) => length)).toEqual([MOST_FILES, MOST_FILES, 1])
  expect(batches.flat()).toEqual(pictures)
})
