/*
 * Calls the agent's media tools against a stubbed service and checks what they charge, ask and
 * import. A thread through the tests is the operation id: repeating a call with it must not pay or
 * import twice, and using it for something else must be refused. `startRun` gives `call` for the
 * tools and `asked`, the list of approvals requested. Further tests cover the merging of the job
 * history and the address check for presenter videos. Each test opens a project afresh and sets up
 * its own stubs.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { importAvatarVideoResult } from '@/creation/generation/avatar-work'
import { BackgroundTaskRegistry } from '@/creation/generation/background-tasks'
import { recordGenerationJob, refreshGenerationHistory } from '@/creation/generation/generation-jobs'
import { GenerationStore } from '@/creation/generation/generation-store'
import { followHostedTasks } from '@/creation/generation/hosted-tasks'
import {
  json,
  makeModel,
  makeView,
  openHostedProject,
  stubHostedService,
} from '@/creation/generation/service-fixture'
import type { BackgroundTask } from '@/creation/records'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { startRun } from '@/executor/core/editor-fixture'
import { makeTestPicture, makeTestSound, makeTestVideo } from '@/media/media-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { wireStudio } from '@/wire'

/**
 * One operation id for each use, random so that no two runs of the file share one. Indexing may
 * yield `undefined` by type, hence the `!` where a plain string is needed.
 */
const [PICTURE, OTHER, SPEECH, AVATAR] = Array.from({ length: 4 }, () => crypto.randomUUID())
const fileNames = () => MediaLibraryStore.getState().mediaItems.map(({ fileName }) => fileName)
/**
 * Only one voice has an accent, so the search for 'scottish' below has exactly one match.
 */
const voices = [
  { id: 'ava', name: 'Ava', accent: 'Scottish' },
  { id: 'mine', name: 'My voice', cloned: true },
]
/**
 * The portrait sits on the page's own origin, where the stub for its path can answer it.
 */
const actors = [{ id: 'noor', name: 'Noor', image: `${location.origin}/api/portrait`, own: false }]

beforeAll(() => {
  wireStudio()
  followHostedTasks()
})
beforeEach(async () => {
  await openHostedProject()
})
afterEach(() => vi.unstubAllGlobals())

test('a generation is asked for with its price, made once and resumed by its operation id', async () => {
  const view = makeView({
    status: 'completed',
    creditsCharged: 4,
    outputs: [{ index: 0, kind: 'image', contentType: 'image/png' }],
  })
  // Until the POST has come in, the lookup by operation id answers 404, as a service would for an
  // order it has not seen.
  let isMade = false
  const inputs = [{ key: 'image', kind: 'image' as const, max: 1 }]
  const { requests } = stubHostedService({
    'GET /api/generations/models': () => json({ rateCardVersion: '1', models: [makeModel({ inputs })] }),
    [`GET /api/generations/operations/${PICTURE}`]: () => (isMade ? json(view) : json({}, 404)),
    'POST /api/generations': () => {
      isMade = true
      return json(view)
    },
    'GET /api/generations/generation-one/outputs/0': async () => new Response(await makeTestPicture(64, 36)),
  })
  const { call, asked } = startRun()
  const wanted = { operationId: PICTURE, modelId: 'image.harbour', prompt: 'A quiet harbour' }

  // The model has one input, `image`. Naming `face` must fail before anyone is asked for approval,
  // which the empty `asked` list confirms.
  const references = [{ input: 'face', assetId: 'none' }]
  expect(await call('generate_media', { ...wanted, operationId: OTHER, references })).toMatchObject({
    status: 'invalid',
    summary: 'Harbour has no face input. Use one of: image.',
  })
  expect(asked).toEqual([])
  const made = await call('generate_media', wanted)
  expect(made).toMatchObject({
    status: 'success',
    summary: expect.stringMatching(/^Harbour finished: 1 image asset imported/),
    data: { creditsCharged: 4, timelineChanged: false, assets: [{ fileName: 'harbour-generati-1.png' }] },
  })
  expect(asked).toMatchObject([{ kind: 'service', credits: 4, summary: 'Generate with Harbour: 4 credits' }])
  // The same id with the same request succeeds again, but the counts below stay at one approval,
  // one POST and one file.
  expect(await call('generate_media', wanted)).toMatchObject({ status: 'success' })
  // With another prompt the id no longer fits its order, and the call is refused instead of
  // returning the wrong picture.
  expect(await call('generate_media', { ...wanted, prompt: 'A storm' })).toMatchObject({ status: 'invalid' })
  expect(asked).toHaveLength(1)
  expect(requests.filter((name) => name === 'POST /api/generations')).toHaveLength(1)
  expect(fileNames()).toHaveLength(1)
  expect(BackgroundTaskRegistry.get(PICTURE!)).toMatchObject({ status: 'completed', delivered: true })
})

test('what is asked for while the history loads stays in the list', async () => {
  // Holds the resolver of the pending history request, so the test decides when the answer
  // arrives. The no-op is replaced when the stub is called, which must happen before `answer` is
  // used.
  let answer = (_: Response) => {}
  stubHostedService({ 'GET /api/generations': () => new Promise((resolve) => (answer = resolve)) })
  const loaded = refreshGenerationHistory()
  // Recorded while the history is still on its way. The answer that follows knows nothing of this
  // job, so simply replacing the list with it would lose 'new'.
  recordGenerationJob({
    view: makeView({ id: 'new' }),
    prompt: 'Pier',
    idempotencyKey: OTHER!,
    references: [],
    waiting: true,
  })
  answer(json([makeView({ id: 'old', status: 'completed' })]))
  await loaded
  expect(GenerationStore.getState().jobs.map(({ id }) => id)).toEqual(['new', 'old'])
})

test('a presenter video is never fetched from an unsafe address', async () => {
  // Replaces `fetch` as a whole, since this test expects no request at all, not even a failed one.
  const fetched = vi.fn()
  vi.stubGlobal('fetch', fetched)
  const media = { assetId: 'a', type: 'image/png' }
  const speech = { assetId: 'b', type: 'audio/wav', seconds: 1 }
  const source = JSON.stringify({ presenter: 'Noor', resolution: '480p', portrait: media, speech })
  // A plain http address outside the page's origin. The import must reject it before fetching.
  const data = { source, videoUrl: 'http://films.example/a.mp4' }
  const task = { key: 'film', kind: 'avatar', title: 'Noor', projectId: 'film', data }
  await expect(importAvatarVideoResult(task as unknown as BackgroundTask)).rejects.toThrow('not safe to load')
  expect(fetched).not.toHaveBeenCalled()
})

test('a script is read aloud into Assets; its operation id stands for that script alone', async () => {
  // The shared fixture makes a real WAV of one second, so the import handles genuine audio.
  const sound = await makeTestSound({ seconds: 1, format: 'wav' })
  stubHostedService({
    'GET /api/voices': () => json({ voices }),
    'POST /api/tts': () => new Response(sound, { headers: { 'x-credits-charged': '2' } }),
  })
  const { call, asked } = startRun()
  // The lower-case query finds the accent 'Scottish', so case plays no part. `nextOffset` is null
  // because the one match fits on the first page.
  expect(await call('list_audio_options', { category: 'voices', query: 'scottish' })).toMatchObject({
    summary: '1 matching voices options.',
    data: { options: [{ id: 'ava' }], nextOffset: null },
  })
  const script = { operationId: SPEECH, text: 'The tide comes in.', voiceId: 'ava' }
  const spoken = await call('generate_voiceover', script)
  expect(spoken).toMatchObject({
    status: 'success',
    data: { creditsCharged: 2, asset: { fileName: `voiceover-${SPEECH}.wav` } },
  })
  // The approval named 1 credit, while the result reports 2, taken from the `x-credits-charged`
  // header: what was charged comes from the service and not from the estimate.
  expect(asked).toMatchObject([{ kind: 'service', credits: 1 }])
  // The id is already tied to the first script, so a changed text is an error and not a second
  // recording.
  expect(await call('generate_voiceover', { ...script, text: 'The tide goes out.' })).toMatchObject({
    status: 'error',
    summary: expect.stringContaining('was used for a different script or voice'),
  })
})

test('a presenter video renders in the background and lands once where it was meant to', async () => {
  const sound = await makeTestSound({ seconds: 1, format: 'wav' })
  // 30 frames at 30 fps last one second, the same as the speech.
  const film = await makeTestVideo({ width: 64, height: 64, fps: 30, frames: 30, format: 'mp4' })
  // Collects the idempotency key of each render request. Ending with exactly one entry, equal to
  // the operation id, shows that the repeated call ordered nothing new.
  const charged: string[] = []
  let isRendered = false
  stubHostedService({
    'GET /api/voices': () => json({ voices }),
    'GET /api/actors': () => json({ actors }),
    'GET /api/portrait': async () => new Response(await makeTestPicture(64, 64)),
    'POST /api/tts': () => new Response(sound),
    'POST /api/video/generate': ({ init, body }) => {
      charged.push(new Headers(init.headers).get('Idempotency-Key')!)
      // The duration sent must be that of the speech, one second, as form text.
      expect((body as FormData).get('duration')).toBe('1')
      return json({ id: 'film', status: 'IN_PROGRESS' })
    },
    'GET /api/video/generations/film': () =>
      json(
        isRendered
          ? { id: 'film', status: 'completed', videoUrl: `${location.origin}/api/film.mp4` }
          : { id: 'film', status: 'in_progress' },
      ),
    'GET /api/film.mp4': () => new Response(film),
  })
  const { call, asked } = startRun()
  const wanted = {
    operationId: AVATAR,
    text: 'The tide comes in.',
    voiceId: 'ava',
    avatar: { actorId: 'noor', atFrame: 60 },
  }
  // The tool returns while the film is still rendering; the rest is left to the background task.
  expect(await call('generate_voiceover', wanted)).toMatchObject({
    status: 'success',
    data: { status: 'rendering' },
  })
  expect(asked[0]?.details.at(-1)).toContain('lands once on a new track at frame 60')
  expect(await call('generate_voiceover', wanted)).toMatchObject({ status: 'success' })
  expect(charged).toEqual([AVATAR])

  // The playhead goes to 0 before the film is ready, so landing at 60 can come only from
  // `atFrame`.
  PlaybackStore.getState().setCurrentFrame(0)
  // From here on the status request reports the film as completed, which lets the background task
  // fetch and place it.
  isRendered = true
  await vi.waitFor(() => expect(ItemsStore.getState().items).toHaveLength(1))
  expect(ItemsStore.getState().items).toMatchObject([{ type: 'video', from: 60, label: 'Noor · avatar' }])
  await vi.waitFor(() => expect(BackgroundTaskRegistry.get(AVATAR!)?.delivered).toBe(true))
  // After delivery the same call just says that the work is done, so an agent that repeats itself
  // adds no second video.
  expect(await call('generate_voiceover', wanted)).toMatchObject({
    summary: 'Noor · avatar is already on the timeline; nothing more to call.',
  })
})
