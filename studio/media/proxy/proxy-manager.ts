/*
 * Keeps track of which media have a small proxy video, has missing ones made in workers and tells
 * the library how each stands. Media point to a content key, and jobs, addresses and files hang on
 * that key, so media of equal content share one proxy. A request becomes a job that waits in line,
 * runs on one of two generators, is read back from storage and is then published as an object URL.
 * Status goes out by key and is spread over the media when the library is told. When the workspace
 * scope ends, all of this state is dropped.
 */
import { scheduleBackgroundWork } from '@/base/background-work'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { PlaybackStore } from '@/document/core/playback-store'
import type { ProxyStatus } from '@/storage/library/library-state'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import type { StorageScope } from '@/storage/records'
import { storageClosedError } from '@/storage/session'
import { createSessionScopedWorker, type SessionScopedWorker } from '@/storage/workers/session-worker'
import { mapWithConcurrency } from '@/storage/workspace/map-with-concurrency'
import {
  assertStorageSegment,
  currentWorkspaceScope,
  guardScopeWait,
  jobScope,
} from '@/storage/workspace/storage-scope'
import { initializeWorkerStorage } from '@/storage/workspace/worker-storage'
import { filmstripService } from '../filmstrip/filmstrip-service'
import type { GenerateProxyRequest, ProxyAnswer } from './proxy-messages'
import {
  copyProxyToWorkspace,
  deleteStoredProxy,
  findProxyKeys,
  hydrateProxyFromWorkspace,
  PROXY_VIDEO_FILE,
  proxyPath,
  readStoredProxy,
  withProxyLock,
} from './stored-proxies'
import { throttleProgress } from './throttled-progress'

/**
 * A function is called when the job starts, not when it is asked for, so waiting jobs hold no
 * file.
 */
type ProxySource = { kind: 'opfs'; path: string; mimeType: string } | (() => Promise<File | null>)

interface ProxyJob {
  requestId: string
  key: string
  /** Ends with the job too. */
  scope: StorageScope
  ending: AbortController
  source: ProxySource
  width: number
  height: number
  priority: 'user' | 'background'
  progress: number
  notices: ReturnType<typeof throttleProgress>
}

const LOADS_AT_ONCE = 4
/** One alone leaves part of the decoder and the encoder idle. */
const FILMS_AT_ONCE = 2
/** The start of a film first, then as much as a clip shows at a usual zoom. */
const FILMSTRIP_PREWARMS = [
  { delayMs: 0, seconds: 1 },
  { delayMs: 900, seconds: 12 },
]

const log = createLogger('ProxyManager')

/**
 * Many media may share one key; the maps and the job line below know only keys.
 */
const keyByMedia = new Map<string, string>()
/**
 * An entry here is what makes a proxy ready.
 */
const urlByKey = new Map<string, string>()
/** Until the proxy is ready. */
const jobByKey = new Map<string, ProxyJob>()
/**
 * Jobs without a generator yet, oldest first. A job leaves this list when it starts but stays in
 * jobByKey until it ends.
 */
let waiting: ProxyJob[] = []
/**
 * The scope that reset already listens to, so that each is listened to once.
 */
let scope: StorageScope | null = null
let isRefreshing = false
let isWaitingForPause = false

/** Each makes one film at a time, so that a cancel ends no other. */
const idleGenerators = Array.from({ length: FILMS_AT_ONCE }, () =>
  createSessionScopedWorker({
    createWorker: () =>
      new Worker(new URL('./proxy-generation.worker.ts', import.meta.url), { type: 'module' }),
  }),
)

/** Small copies of heavy videos, at most 960 × 540. Their state is told in the media library store. */
export const proxyService = {
  canGenerateProxy: (mimeType: string): boolean => mimeType.startsWith('video/'),

  setProxyKey(mediaId: string, key: string): void {
    assertStorageSegment(key)
    const earlier = keyByMedia.get(mediaId)
    if (earlier === key) return
    keyByMedia.set(mediaId, key)
    const job = jobByKey.get(key)
    // The new key decides the status: ready with an address, generating with a job that a person
    // asked for. Otherwise media that had another key go back to idle, as their old status spoke
    // of that key, and media without one are left alone.
    if (urlByKey.has(key)) showStatus(key, 'ready')
    else if (job && job.priority !== 'background') showStatus(key, 'generating', job.progress)
    else if (earlier) MediaLibraryStore.getState().setProxyStatus(mediaId, 'idle')
  },

  clearProxyKey(mediaId: string): void {
    keyByMedia.delete(mediaId)
  },

  /** Brings back what was made before, from the workspace's copy too. */
  async loadExistingProxies(mediaIds: readonly string[]): Promise<void> {
    if (mediaIds.length === 0) return
    const current = captureScope()
    // Media without a key drop out, and shared keys are loaded once.
    const keys = new Set(mediaIds.flatMap((id) => keyByMedia.get(id) ?? []))
    const made = await findProxyKeys(current)
    const missing = [...keys].filter((key) => made.has(key) && !urlByKey.has(key) && !jobByKey.has(key))
    await mapWithConcurrency(missing, LOADS_AT_ONCE, (key) =>
      withProxyLock(current, key, async () => {
        const stored = await readStoredProxy(current, key)
        const video = stored ?? (await hydrateProxyFromWorkspace(current, key))
        // Checked again, because another call may have published the key while this one waited for
        // the lock.
        if (!video || urlByKey.has(key)) return
        publish(key, video)
        if (!stored) prewarmFilmstrips(key, video, current)
      }),
    )
  },

  generateProxy(
    mediaId: string,
    source: ProxySource,
    width: number,
    height: number,
    key: string,
    { priority }: { priority: 'user' | 'background' } = { priority: 'user' },
  ): void {
    const current = captureScope()
    // Has to come before any status is shown, since the library is told by way of this link.
    proxyService.setProxyKey(mediaId, key)
    if (urlByKey.has(key)) {
      showStatus(key, 'ready')
      return
    }
    const known = jobByKey.get(key)
    if (known) {
      // A job can only rise: a background request for something a person wants leaves its priority
      // as it is.
      if (priority === 'user' && known.priority !== 'user') promote(known)
      showStatus(key, 'generating', known.progress)
      return
    }
    const ending = new AbortController()
    const job: ProxyJob = {
      requestId: newId(),
      key,
      ending,
      source,
      width,
      height,
      priority,
      progress: 0,
      scope: jobScope(current, ending.signal),
      notices: throttleProgress((progress) => showStatus(key, 'generating', progress)),
    }
    jobByKey.set(key, job)
    waiting.push(job)
    job.notices.show(0)
    startNext()
  },

  /** The library hears once of all that is begun meanwhile. */
  beginTogether(begin: () => void): void {
    isGathering = true
    try {
      begin()
    } finally {
      isGathering = false
      // Also reached when begin throws, so that jobs begun before the error are still told.
      tellLibrary()
    }
  },

  // Ends an unfinished job, waiting or running; a finished proxy has no job and stays as it is. As
  // the job is forgotten here, run finds it gone and doesn't report the abort as an error.
  cancelProxy(mediaId: string, key = keyByMedia.get(mediaId)): void {
    const job = key === undefined ? undefined : jobByKey.get(key)
    if (!job) return
    forget(job)
    job.ending.abort()
    showStatus(job.key, 'idle')
  },

  /** Media with the same key lose it too. */
  async deleteProxy(mediaId: string, key = keyByMedia.get(mediaId)): Promise<void> {
    const current = captureScope()
    if (key === undefined) return
    // The job goes first, so that it can't publish the key again after its files are deleted.
    proxyService.cancelProxy(mediaId, key)
    if (releaseUrl(key)) showStatus(key, 'idle')
    await withProxyLock(current, key, () => deleteStoredProxy(current, key))
    log.debug(`Deleted proxy for ${key}`)
  },

  /** New addresses for the old files; answers how many. */
  async refreshAllBlobUrls(): Promise<number> {
    if (isRefreshing || urlByKey.size === 0) return 0
    const current = captureScope()
    isRefreshing = true
    try {
      const videos = await mapWithConcurrency([...urlByKey.keys()], LOADS_AT_ONCE, async (key) => {
        const video = await readStoredProxy(current, key)
        if (video) publish(key, video)
        else if (releaseUrl(key)) showStatus(key, 'idle')
        return video
      })
      current.assertCurrent()
      return videos.filter(Boolean).length
    } finally {
      isRefreshing = false
    }
  },
}

/** Null unless the proxy is ready. */
export function resolveProxyUrl(mediaId: string): string | null {
  return urlByKey.get(keyByMedia.get(mediaId) ?? '') ?? null
}

function captureScope(): StorageScope {
  const current = currentWorkspaceScope()
  if (scope !== current) {
    scope = current
    // Keys, jobs and addresses belong to one workspace and must not outlive it.
    current.signal.addEventListener('abort', reset, { once: true })
  }
  return current
}

function reset(): void {
  for (const job of [...jobByKey.values()]) forget(job)
  for (const key of [...urlByKey.keys()]) releaseUrl(key)
  keyByMedia.clear()
}

/** Behind the others that a person asked for. */
function promote(job: ProxyJob): void {
  job.priority = 'user'
  // A job that already runs needs no new place. With later, wished and dropped waiting, promoting
  // wished gives later, dropped, wished.
  if (!waiting.includes(job)) return
  waiting = [...waiting.filter((other) => other !== job), job]
  startNext()
}

function startNext(): void {
  // The oldest job of a person, or else the oldest of all. A background job is therefore picked
  // only when no person is waiting, and holding it back during playback delays nobody.
  const next = waiting.find(({ priority }) => priority === 'user') ?? waiting[0]
  if (idleGenerators.length === 0 || !next) return
  if (next.priority === 'background' && PlaybackStore.getState().isPlaying) {
    startAfterPlayback()
    return
  }
  waiting = waiting.filter((job) => job !== next)
  void run(next, idleGenerators.pop()!)
  // Calls itself until the generators or the jobs run out, so one call can fill both places.
  startNext()
}

function startAfterPlayback(): void {
  // One subscription is enough for all waiting jobs, as startNext looks at the whole line again.
  if (isWaitingForPause) return
  isWaitingForPause = true
  const stopWaiting = PlaybackStore.subscribe(({ isPlaying }) => {
    if (isPlaying) return
    stopWaiting()
    isWaitingForPause = false
    startNext()
  })
}

async function run(job: ProxyJob, generator: SessionScopedWorker): Promise<void> {
  const { key, scope: own } = job
  try {
    await generate(job, generator).finally(() => {
      // Given back after failures too, or the pool would shrink for good. This comes before the
      // film is published, so the next job needn't wait for the copy to the workspace.
      idleGenerators.push(generator)
      queueMicrotask(startNext)
    })
    await withProxyLock(own, key, async () => {
      const video = await readStoredProxy(own, key)
      if (!video) throw new Error('The proxy is empty')
      // Stops the job's notices first, so that no late progress can overwrite the ready status.
      forget(job)
      publish(key, video)
      prewarmFilmstrips(key, video, own)
      log.debug(`Proxy ready for ${key}`)
      // The proxy is already in use by now, so a failed copy is only logged.
      await copyProxyToWorkspace(own, key, video).catch((error) => {
        if (!own.signal.aborted) log.warn(`Failed to mirror proxy for ${key}`, error)
      })
    })
  } catch (error) {
    // The job was cancelled, dropped with its workspace or already published, so its error is no
    // longer the key's status.
    if (jobByKey.get(key) !== job) return
    forget(job)
    log.warn(`Proxy generation failed for ${key}:`, error)
    showStatus(key, 'error')
  }
}

async function generate(job: ProxyJob, generator: SessionScopedWorker): Promise<void> {
  const { key, scope: own, requestId, source, width, height } = job
  const request = {
    type: 'generate',
    mediaId: key,
    scopeId: own.id,
    requestId,
    sourceWidth: width,
    sourceHeight: height,
  } as const
  if (typeof source === 'function') {
    // The source may take long or never answer; the guard ties the wait to the job's scope.
    const file = await guardScopeWait(own, source())
    if (!file) throw new Error(`Source media unavailable for ${key}`)
    await generateInWorker(job, generator, { ...request, source: file })
  } else {
    const { path, mimeType } = source
    await generateInWorker(job, generator, { ...request, sourceOpfsPath: path, sourceMimeType: mimeType })
  }
}

async function generateInWorker(
  job: ProxyJob,
  generator: SessionScopedWorker,
  request: GenerateProxyRequest,
): Promise<void> {
  const worker = generator.getWorker()
  await initializeWorkerStorage(worker, captureScope(), generator.terminate)
  // The job may have ended during the wait above. The listener below would miss that, since a
  // signal that is already aborted fires no further event.
  job.scope.assertCurrent()
  // Removes all three listeners at once when the job ends, as the same worker may serve later
  // jobs.
  const watching = new AbortController()
  const options = { signal: watching.signal }
  try {
    await new Promise<void>((resolve, reject) => {
      const stop = () => {
        // A cancel stops the whole worker instead of asking it to end, which is why a generator
        // never holds two jobs.
        generator.terminate()
        reject(storageClosedError())
      }
      job.scope.signal.addEventListener('abort', stop, options)
      worker.addEventListener('error', ({ message }) => reject(new Error(message || 'It stopped')), options)
      worker.addEventListener(
        'message',
        ({ data }: MessageEvent<ProxyAnswer>) => {
          // Answers to other requests are passed over.
          if (data.requestId !== job.requestId) return
          if (data.type === 'progress') {
            job.progress = data.progress
            job.notices.show(data.progress)
          } else if (data.type === 'complete') resolve()
          else reject(new Error('error' in data ? data.error : 'It was cancelled'))
        },
        options,
      )
      // Posted after the listeners are in place, so no answer can be missed.
      worker.postMessage(request)
    })
  } finally {
    watching.abort()
  }
}

function forget(job: ProxyJob): void {
  job.notices.stop()
  waiting = waiting.filter((other) => other !== job)
  // A newer job may already stand under the same key and must stay.
  if (jobByKey.get(job.key) === job) jobByKey.delete(job.key)
}

function publish(key: string, video: File): void {
  // On a refresh the key still has its old address, which would otherwise stay registered with
  // nothing pointing to it.
  releaseUrl(key)
  const url = URL.createObjectURL(video)
  const opfsPath = proxyPath(key, PROXY_VIDEO_FILE)
  ObjectUrlRegistry.register(url, video, { storageType: 'opfs', opfsPath, fileSize: video.size })
  urlByKey.set(key, url)
  showStatus(key, 'ready')
}

/**
 * Tells whether there was an address, so that callers show idle only for a proxy that was ready.
 */
function releaseUrl(key: string): boolean {
  const url = urlByKey.get(key)
  if (url) ObjectUrlRegistry.unregister(url)
  return urlByKey.delete(key)
}

function prewarmFilmstrips(key: string, video: File, { signal }: StorageScope): void {
  const { mediaById } = MediaLibraryStore.getState()
  for (const mediaId of mediaOfKey(key)) {
    const { mimeType = '', duration = 0 } = mediaById[mediaId] ?? {}
    // Media that the library doesn't know, or whose length is unknown, fall out here through the
    // defaults above.
    if (!mimeType.startsWith('video/') || duration <= 0) continue
    for (const { delayMs, seconds } of FILMSTRIP_PREWARMS) {
      // A clip of 5 seconds gets 0 to 1 at once and 0 to 5 after 900 ms; one of half a second gets
      // 0 to 0.5 both times.
      const range = { startTime: 0, endTime: Math.min(duration, seconds) }
      const prewarm = async () => {
        // Checked when the work runs, as the scope may have ended during the delay.
        if (!signal.aborted) await filmstripService.prewarmPriorityWindow(mediaId, video, duration, range)
      }
      scheduleBackgroundWork(prewarm, { priority: 'warm', delayMs })
    }
  }
}

function mediaOfKey(key: string): string[] {
  return [...keyByMedia].flatMap(([mediaId, own]) => (own === key ? [mediaId] : []))
}

/** News for the library, by key. */
const untold = new Map<string, { status: ProxyStatus; progress: number }>()
/**
 * While true, news only gathers in untold, where the latest for a key replaces the one before.
 */
let isGathering = false

function showStatus(key: string, status: ProxyStatus, progress = 0): void {
  untold.set(key, { status, progress })
  if (!isGathering) tellLibrary()
}

/**
 * Spreads the news of each key over all media that have it, in a single store update. News for a
 * key without media is dropped.
 */
function tellLibrary(): void {
  const { proxyStatus, proxyProgress } = MediaLibraryStore.getState()
  const next = { proxyStatus: { ...proxyStatus }, proxyProgress: { ...proxyProgress } }
  for (const [mediaId, key] of keyByMedia) {
    const news = untold.get(key)
    if (!news) continue
    next.proxyStatus[mediaId] = news.status
    next.proxyProgress[mediaId] = news.progress
  }
  // Emptied before the store is set, because its listeners run within that call and may bring
  // fresh news.
  untold.clear()
  MediaLibraryStore.setState(next)
}
