/*
 * Decodes pictures and lists key frame times in a worker, before the page needs them. Messages
 * register blobs, start requests or cancel them, and the answers are posted back. Both kinds of
 * request share one small cache of open sources, keyed by `src`. A request counts as wanted from
 * its message until it is answered or cancelled.
 */
import { EncodedPacketSink } from 'mediabunny'
import { mediaStartOf } from '@/assets/media-start'
import { registerKeyframeTimes } from '@/base/keyframe-times'
import { createLogger } from '@/base/logger'
import { LruCache } from '@/base/lru-cache'
import { workerScope } from '@/base/worker-scope'
import type { DecodedEntry, PrewarmAnswer, PrewarmRequest } from './decode-messages'
import { WorkerFrameSource } from './worker-frame-source'

/** Each holds a decoder and its frames. */
const MAX_OPEN_SOURCES = 4

const log = createLogger('DecoderPrewarmWorker')

/**
 * Register a blob before the first request for its `src`: it is looked up when the source is
 * opened, and a source in the cache doesn't look again.
 */
const blobs = new Map<string, Blob>()
/** Ids of the requests that somebody waits for. */
const wanted = new Set<number>()
const sources = new LruCache<string, Promise<WorkerFrameSource>>({
  maxEntries: MAX_OPEN_SOURCES,
  // The cache holds promises, so a source may be dropped while it still opens. It is disposed of
  // once it is there; if opening failed, there is nothing to dispose of.
  onEvict: (opening) => {
    opening.then(
      (source) => source.dispose(),
      () => {},
    )
  },
})

workerScope.addEventListener('message', ({ data }: MessageEvent<PrewarmRequest>) => {
  if (data.type === 'warmup') return
  if (data.type === 'register') blobs.set(data.src, data.blob)
  else if (data.type === 'cancel') wanted.delete(data.id)
  else {
    wanted.add(data.id)
    void answer(data).finally(() => wanted.delete(data.id))
  }
})

type DecodeRequest = Extract<PrewarmRequest, { type: 'preseek' | 'extract_keyframes' }>

async function answer(request: DecodeRequest): Promise<void> {
  const { id, src } = request
  // Asked anew at each call, so a cancel that arrives between two steps of the decoding is seen.
  const isWanted = () => wanted.has(id)
  if (request.type === 'extract_keyframes') {
    // A source that can't be read is answered with an empty list, so an answer goes out in any
    // case.
    const keyframeTimestamps = await readKeyframeTimes(src).catch(() => [])
    post({ type: 'keyframes_extracted', src, keyframeTimestamps })
    return
  }
  const { colorSpace, maxDimension = Number.POSITIVE_INFINITY } = request.picture
  const options = { colorSpace, box: { width: maxDimension, height: maxDimension } }
  const entries: DecodedEntry[] = []
  try {
    const source = await openSource(src)
    const startedAt = performance.now()
    await source.decodeSamplesAtTimestamps(request.timestamps, options, isWanted, (entry) =>
      entries.push(entry),
    )
    post({ type: 'debug', step: 'active_decode_complete', ms: performance.now() - startedAt })
  } catch (error) {
    log.debug('Could not decode ahead', error)
  }
  const bitmaps = entries.map(({ bitmap }) => bitmap)
  // Sent after a cancel or a failure too, with the entries that were decoded until then. The
  // bitmaps are transferred, so they can't be used here afterwards.
  post({ type: 'preseek_done', id, entries }, bitmaps)
}

function openSource(src: string): Promise<WorkerFrameSource> {
  const known = sources.get(src)
  if (known) return known
  const startedAt = performance.now()
  const opening = WorkerFrameSource.open(src, blobs.get(src))
  // Stored before it is open, so requests that come meanwhile wait for the same decoder. A failed
  // opening is taken out again below, and the next request tries anew.
  sources.set(src, opening)
  post({ type: 'debug', step: 'active_extractors', count: sources.size })
  opening.then(
    () => post({ type: 'debug', step: 'active_init_complete', ms: performance.now() - startedAt }),
    () => sources.delete(src),
  )
  return opening
}

async function readKeyframeTimes(src: string): Promise<number[]> {
  const { source } = await openSource(src)
  const start = await mediaStartOf(source.input)
  const packets = new EncodedPacketSink(source.track)
  const times: number[] = []
  let packet = await packets.getFirstKeyPacket({ metadataOnly: true })
  while (packet) {
    // Counted from the start of the medium: with a start of 1.5, a packet at 3.5 is listed as 2.
    times.push(packet.timestamp - start)
    packet = await packets.getNextKeyPacket(packet, { metadataOnly: true })
  }
  registerKeyframeTimes(src, times)
  return times
}

function post(message: PrewarmAnswer, transfer: Transferable[] = []): void {
  workerScope.postMessage(message, transfer)
}
