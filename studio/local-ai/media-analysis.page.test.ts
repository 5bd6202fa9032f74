import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { openEditor, startRun } from '@/executor/core/editor-fixture'
import { executorPorts } from '@/executor/core/ports'
import { makeDrawnFilm } from '@/executor/tracking/drawn-film-fixture'
import { answerForWorker, standInForWorker } from '@/media/workers/page-worker-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { createMediaRecord, getMedia } from '@/storage/workspace/media-records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import type { SceneAnswer, SceneRequest } from './descriptions/describe-frame'
import { readSceneAnswer } from './descriptions/scene-answer'
import { loadSceneModel } from './descriptions/scene-model'
import { analyzeProjectMedia, MediaAnalysisStore, mediaAnalysisService } from './media-analysis'
import { LOCAL_MODELS, PUBLISHED_MODELS } from './models/catalogue'
import type { LoadedAnswer, LoadRequest } from './models/prepare-worker'
import { LocalModelSetupStore } from './models/setup'
import { storeTinySearchModels } from './models/tiny-search-models-fixture'
import { modelStatus, openVerifiedModels } from './models/verified-cache'
import { loadClip } from './search/clip-model'
import {
  type ClipRequest,
  queryEmbeddings,
  type SentenceRequest,
  type VectorsAnswer,
} from './search/embeddings'
import { loadSentenceModel } from './search/sentence-model'

const PROJECT = 'film'
const library = () => MediaLibraryStore.getState()
const describe = vi.fn<(picture: Blob) => Promise<Omit<SceneAnswer, 'type'>>>()
let film: File

/** The workers themselves know the published models only. */
function answerWithTinyModel<Request, Answer>(
  file: string,
  work: (request: Request) => Promise<Answer>,
): void {
  // A load request is answered at once without any work, as the models were already loaded in
  // beforeAll.
  answerForWorker<Request | LoadRequest, Answer | LoadedAnswer>(file, async (request, task) => {
    const isLoad = (request as LoadRequest).type === 'load'
    task.answer(isLoad ? { type: 'loaded' } : await work(request as Request))
  })
}

beforeAll(async () => {
  await storeTinySearchModels()
  // Downloads nothing: whatever it is sent, it reports how each local model stands in the cache.
  standInForWorker('model-download.worker', (port) => {
    port.onmessage = async () => {
      const cache = await openVerifiedModels()
      const models = await Promise.all(LOCAL_MODELS.map((model) => modelStatus(cache, model)))
      port.postMessage({ type: 'done', models })
    }
  })
  const scenes = await loadSceneModel(() => {})
  const clip = await loadClip(() => {})
  const sentences = await loadSentenceModel(() => {})
  // This implementation outlasts the mockClear in beforeEach, which forgets the calls and keeps
  // what the mock does.
  describe.mockImplementation(async (picture) => readSceneAnswer(await scenes(picture)))
  answerWithTinyModel<SceneRequest, SceneAnswer>('scenes.worker', async ({ picture }) => ({
    type: 'caption',
    ...(await describe(picture)),
  }))
  answerWithTinyModel<ClipRequest, VectorsAnswer>('clip.worker', async (request) => ({
    type: 'vectors',
    vectors: await (request.type === 'embed-text'
      ? clip.embedTexts(request.texts)
      : clip.embedPictures(request.pictures)),
  }))
  answerWithTinyModel<SentenceRequest, VectorsAnswer>('sentences.worker', async ({ texts }) => ({
    type: 'vectors',
    vectors: await sentences(texts),
  }))
  // A bare object with nothing but the half-float feature, enough for checks that look for
  // 'shader-f16' among the adapter's features.
  const adapter = { features: new Set(['shader-f16']) } as unknown as GPUAdapter
  vi.spyOn(navigator.gpu, 'requestAdapter').mockResolvedValue(adapter)
  // The agent's tools reach the analysis and the query vectors through these ports, so the real
  // functions are put in here.
  Object.assign(executorPorts, { analyzeProjectMedia, queryEmbeddings })
  // 40 frames at 5 per second make 8 seconds: frames 0 to 19 are red and fill the first 4, the
  // rest are blue. The samples at 2 and 6 seconds therefore fall one in each colour.
  film = await makeDrawnFilm({ width: 64, height: 36, fps: 5, frames: 40 }, (context, frame) => {
    context.fillStyle = frame < 20 ? '#e01020' : '#1020e0'
    context.fillRect(0, 0, 64, 36)
  })
})

beforeEach(async () => {
  openEditor(PROJECT)
  await openTestWorkspace()
  library().setCurrentProject(PROJECT)
  // The stores live as long as the page, so a job or an error from the test before would otherwise
  // still be there.
  MediaLibraryStore.setState({ isLoading: false })
  MediaAnalysisStore.setState({ job: null, error: null })
  // 'one' and 'copy' have the same content hash and so count as the same content. 'song' has no
  // hash and an audio type, which the analysis refuses.
  const common = { fps: 5, width: 64, height: 36, storageType: 'workspace', tags: [], fileSize: 1 }
  const media = [
    {
      ...common,
      id: 'one',
      fileName: 'one.mp4',
      mimeType: 'video/mp4',
      duration: 8,
      contentHash: 'a'.repeat(64),
    },
    {
      ...common,
      id: 'copy',
      fileName: 'copy.mp4',
      mimeType: 'video/mp4',
      duration: 8,
      contentHash: 'a'.repeat(64),
    },
    { ...common, id: 'song', fileName: 'song.mp3', mimeType: 'audio/mpeg', duration: 8 },
  ] as object[] as MediaMetadata[]
  // The records go into storage and, below, into the library as well: getMedia reads the first,
  // the analysis looks media up in the second.
  for (const item of media) await createMediaRecord(item)
  // All three ids lead to the same film, even the song, whose type is refused before its file
  // matters.
  for (const { id } of media) mediaBlobUrls.acquire(id, film)
  library().replaceMediaItems(media)
  describe.mockClear()
})

test('an agent has footage described, reads what is known of it, and finds it', async () => {
  const { call, asked } = startRun()
  // 'one' is named twice but becomes a single entry, which is why the summary speaks of 2 files
  // and not of 3.
  const analyzed = await call('analyze_media', { assetIds: ['one', 'song', 'one'] })
  expect(analyzed.summary).toBe(
    'Analyzed 1 of 2 files. Find what they show with search_media_observations. 1 failed: This file has no visual frames. Search its existing transcript instead.',
  )
  expect(asked).toHaveLength(1)
  // The failed song leaves the job paused instead of complete, while the progress text is cleared
  // in either case.
  expect(MediaAnalysisStore.getState()).toMatchObject({ job: { phase: 'paused' }, progress: '' })
  expect((await getMedia('one'))?.aiCaptions).toMatchObject([
    { timeSec: 2, text: 'Close-up of a red ball rolling.', palette: [{ weight: 1 }] },
    { timeSec: 6, sceneData: { subjects: ['a red ball'] }, thumbRelPath: expect.any(String) },
  ])

  const page = await call('read_media_observations', { assetId: 'one', limit: 1 })
  const { version, nextOffset } = page.data as { version: string; nextOffset: number }
  expect(page).toMatchObject({
    summary: 'Read 1 of 2 existing observations.',
    data: { entries: [{ id: 'one:visual:0', startSeconds: 2 }], coverage: { visual: { state: 'sampled' } } },
  })
  // Reading on from an offset needs the version of the first page. Without it the call is invalid,
  // and with another one it is stale, so pages of different versions are not mixed.
  expect(await call('read_media_observations', { assetId: 'one', offset: nextOffset })).toMatchObject({
    status: 'invalid',
  })
  const next = { assetId: 'one', offset: nextOffset, expectedVersion: version }
  expect(await call('read_media_observations', next)).toMatchObject({ status: 'success' })
  expect(await call('read_media_observations', { ...next, expectedVersion: 'b'.repeat(64) })).toMatchObject({
    status: 'stale',
  })

  // Only the second half of the film is blue.
  expect(await call('search_media_observations', { query: 'blue' })).toMatchObject({
    data: {
      matches: [{ id: 'one:visual:1', signals: { ranker: 'semantic' } }],
      mode: 'keyword-and-semantic',
      coverage: { missingVisualAssetIds: ['copy', 'song'] },
    },
  })
  // The hit is the file name, which belongs to no moment of the medium, hence the null start.
  expect(await call('search_media_observations', { query: 'song', mode: 'keyword' })).toMatchObject({
    data: { matches: [{ id: 'song:filename', startSeconds: null }] },
  })
  expect(await call('search_media_observations', { query: 'song', kind: 'speech' })).toMatchObject({
    data: { matches: [] },
  })
  expect((await call('read_project', {})).data).toMatchObject({
    mediaEvidence: { target: { basis: 'none' }, assets: [] },
  })
})

test('without the model that describes, footage is found by its look', async () => {
  const { files } = PUBLISHED_MODELS.lfm
  // Without files the model counts as not to be had, and the frames are then named by their
  // colour.
  PUBLISHED_MODELS.lfm.files = {}
  const { call } = startRun()
  expect((await call('analyze_media', { assetIds: ['one'] })).summary).toContain('Analyzed 1 of 1 files.')
  expect(describe).not.toHaveBeenCalled()
  expect((await getMedia('one'))?.aiCaptions?.map(({ text }) => text)).toEqual(['red', 'blue'])
  expect(await call('search_media_observations', { query: 'blue' })).toMatchObject({
    data: { matches: [{ id: 'one:visual:1' }] },
  })
  await call('analyze_media', { assetIds: ['one'] })
  PUBLISHED_MODELS.lfm.files = files
  // With the model back, the colour names are no longer enough: the same file is described anew,
  // with one call for each of its 2 sampled frames.
  await call('analyze_media', { assetIds: ['one'] })
  expect(describe).toHaveBeenCalledTimes(2)
  expect((await getMedia('one'))?.aiCaptions?.[0]?.text).toBe('Close-up of a red ball rolling.')
})

test('where no model can be had, an analysis refuses at once', async () => {
  const files = LOCAL_MODELS.map(({ id }) => PUBLISHED_MODELS[id].files)
  for (const { id } of LOCAL_MODELS) PUBLISHED_MODELS[id].files = {}
  const { call } = startRun()
  expect((await call('analyze_media', { assetIds: ['one'] })).summary).toContain(
    'is not available in this build',
  )
  // Refusing at once also means that the setup is not opened, since there would be nothing to
  // download.
  expect(LocalModelSetupStore.getState().open).toBe(false)
  LOCAL_MODELS.forEach(({ id }, at) => {
    PUBLISHED_MODELS[id].files = files[at]!
  })
})

test('a file with the same content takes over its descriptions', async () => {
  expect(await mediaAnalysisService.analyzeMedia('one')).toBe(true)
  expect(await mediaAnalysisService.analyzeMedia('one')).toBe(true)
  expect(await mediaAnalysisService.analyzeMedia('copy')).toBe(true)
  // Three analyses, but 2 calls in all: the first describes both frames, the second finds them
  // done, and the copy takes them over by its hash.
  expect(describe).toHaveBeenCalledTimes(2)
  expect(library().mediaById.copy!.aiCaptions).toEqual(library().mediaById.one!.aiCaptions)
})

test('one analysis runs at a time; stopped, it can be taken up again', async () => {
  // The first description never settles, which holds the run at 0 of 2 frames until it is
  // cancelled.
  describe.mockReturnValueOnce(new Promise(() => {}))
  const run = analyzeProjectMedia(PROJECT, new AbortController(), ['one', 'copy'])
  await vi.waitFor(() => expect(describe).toHaveBeenCalled())
  expect(library().taggingMediaIds).toEqual(new Set(['one']))
  expect(MediaAnalysisStore.getState().progress).toBe('one.mp4: 0 / 2 sampled frames')
  // Refused because 'one' still holds the controller, not because of anything about the copy.
  expect(await mediaAnalysisService.analyzeMedia('copy')).toBe(false)
  mediaAnalysisService.requestCancel()
  await expect(run).rejects.toThrow('Analysis stopped')
  expect(MediaAnalysisStore.getState()).toMatchObject({ job: { phase: 'paused' }, error: null })
  expect(library()).toMatchObject({ analysisProgress: null, taggingMediaIds: new Set() })

  // Without ids the saved job is taken up. 'one' was left as analyzing and is read back as
  // pending, so both files get done.
  const { phase, entries } = await analyzeProjectMedia(PROJECT, new AbortController())
  expect([phase, ...entries.map(({ status }) => status)]).toEqual(['complete', 'ready', 'ready'])
})

test('a file whose frames stay without a description fails, others go on', async () => {
  // Applies to the first call alone, which belongs to 'one'. The copy is then described by the
  // model as usual.
  describe.mockResolvedValueOnce({ caption: '' })
  const { phase, entries } = await analyzeProjectMedia(PROJECT, new AbortController(), [
    'one',
    'copy',
    'gone',
  ])
  expect(phase).toBe('paused')
  expect(entries).toMatchObject([
    { status: 'failed', message: 'The local model returned no description. Retry this file.' },
    { status: 'ready', sourceHash: 'a'.repeat(64), analysisRevision: 1 },
    { status: 'failed', message: 'This asset is no longer in the project.' },
  ])
})

// One more than MOST_FILES is refused. The empty list is refused too, and does not fall back to a
// saved job as leaving out the ids would.
test.each([
  [[], 'Choose at least one video or image to analyze.'],
  [Array.from({ length: 257 }, (_, at) => `file-${at}`), 'Analyze up to 256 files at a time.'],
])('refuses a batch of the wrong size', async (ids, message) => {
  await expect(analyzeProjectMedia(PROJECT, new AbortController(), ids)).rejects.toThrow(message)
})
