/*
 * Connects the events of the service worker to one `ReleaseCache`: installing fills it, activating
 * deletes the caches of other releases, and a fetch may be answered from it. A newer worker waits
 * while pages still use the old one, unless `SKIP_WAITING` arrives.
 */
import { ReleaseCache } from './release-cache'

/** Written in by the build. */
declare const RELEASE_MARKER: string
declare const RELEASE_FILES: string[]

/** What the types of a page lack. */
interface WorkerEvent extends Event {
  readonly request: Request
  waitUntil(work: Promise<unknown>): void
  respondWith(response: Promise<Response>): void
}
interface WorkerScope {
  readonly clients: { claim(): Promise<void> }
  skipWaiting(): Promise<void>
  addEventListener(type: 'install' | 'activate' | 'fetch', listener: (event: WorkerEvent) => void): void
  addEventListener(type: 'message', listener: (event: MessageEvent<{ type?: string } | null>) => void): void
}

const worker = globalThis as unknown as WorkerScope
const release = new ReleaseCache(RELEASE_MARKER, RELEASE_FILES)

worker.addEventListener('install', (event) => event.waitUntil(release.fill()))

worker.addEventListener('activate', (event) =>
  event.waitUntil(Promise.all([release.deleteOtherReleases(), worker.clients.claim()])),
)

worker.addEventListener('fetch', (event) => {
  const answer = release.answer(event.request)
  if (!answer) return
  // Keeps the worker alive until the copy is stored, which can take longer than the response to
  // the page.
  event.waitUntil(answer.completion)
  event.respondWith(answer.response)
})

worker.addEventListener('message', ({ data }) => {
  if (data?.type === 'SKIP_WAITING') void worker.skipWaiting()
})
