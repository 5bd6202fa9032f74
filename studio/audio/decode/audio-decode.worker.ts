/*
 * Runs decode jobs off the main thread and answers each with messages that carry its requestId. A
 * whole decode sends one message a bin and then the total; a window or a joining of bins sends a
 * single answer. Failures of any job become an error message, and sample buffers are transferred,
 * not copied.
 */
import { messageOf } from '@quobrix/agent-core/message-of'
import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { mapTuple } from '@/base/map-tuple'
import { workerScope } from '@/base/worker-scope'
import { mediaSourceOfWorker } from '@/media/workers/media-source'
import { writeDecodedPreviewAudioToRoot } from '@/storage/workspace/preview-audio-records'
import type { DecodeAnswer, DecodeRequest, PcmBin, SentSource } from './decode-messages'
import { decodeBins, decodeWindow } from './decode-sound'
import { joinPcm16 } from './pcm16'
import { binRecord } from './stored-sound'

type Job<Type extends DecodeRequest['type']> = Extract<DecodeRequest, { type: Type }>

const log = createLogger('AudioDecodeWorker')

const cancelled = new Set<string>()

workerScope.addEventListener('message', ({ data }: MessageEvent<DecodeRequest>) => {
  // Jobs are not queued: each starts at once, so a cancel message can be handled while a decode
  // waits for its next bin.
  if (data.type === 'cancel') cancelled.add(data.requestId)
  else void answer(data)
})

async function answer(request: Exclude<DecodeRequest, { type: 'cancel' }>): Promise<void> {
  const { requestId, type } = request
  try {
    if (type === 'decode') await decodeWhole(request)
    else if (type === 'decode-window') await answerWindow(request)
    else assembleBins(request)
  } catch (error) {
    const mediaId = 'mediaId' in request ? request.mediaId : undefined
    const isAbort = isAbortError(error)
    if (!isAbort) log.warn('Audio decode worker failed', { mediaId, type, error })
    const message = messageOf(error)
    // The error travels as text; isAbort lets the receiver tell a cancel from a failure and build
    // the right kind of error again.
    post({ type: 'error', requestId, error: message, isAbort })
  } finally {
    cancelled.delete(requestId)
  }
}

async function decodeWhole(request: Job<'decode'>): Promise<void> {
  const {
    requestId,
    mediaId,
    binDurationSec: binSeconds,
    storageSampleRate: sampleRate,
    workspaceRoot,
  } = request
  let totalBins = 0
  for await (const bin of decodeBins(openSource(request), mediaId, { binSeconds, sampleRate })) {
    // A cancel takes effect between bins. Throwing out of the loop also closes the generator,
    // whose finally block disposes of the track.
    if (cancelled.has(requestId)) throw new DOMException('Audio decode cancelled', 'AbortError')
    // Storing has to come before the post below, because the transfer leaves bin.left and
    // bin.right empty on this side. Without a workspace, or when storing fails, the bin is still
    // sent, with isStored false.
    const isStored = workspaceRoot !== null && (await storeBin(workspaceRoot, mediaId, bin))
    post({ type: 'bin', requestId, ...bin, isStored }, [bin.left, bin.right])
    totalBins++
  }
  post({ type: 'complete', requestId, totalBins })
}

async function storeBin(root: FileSystemDirectoryHandle, mediaId: string, bin: PcmBin): Promise<boolean> {
  try {
    await writeDecodedPreviewAudioToRoot(root, binRecord(mediaId, bin))
    return true
  } catch (error) {
    log.warn('Failed to persist decoded audio bin', { mediaId, binIndex: bin.binIndex, error })
    return false
  }
}

async function answerWindow(request: Job<'decode-window'>): Promise<void> {
  const { requestId, mediaId, storageSampleRate: sampleRate } = request
  const window = await decodeWindow(openSource(request), mediaId, { ...request, sampleRate })
  // Whole buffers are sent, without offset or length, so each array must fill its buffer. They
  // replace the float arrays spread from window.
  const [left, right] = [window.left.buffer, window.right.buffer]
  post({ type: 'window', requestId, ...window, left, right }, [left, right])
}

function assembleBins({ requestId, totalFrames, bins }: Job<'assemble-bins'>): void {
  const [left, right] = mapTuple(joinPcm16(totalFrames, bins), ({ buffer }) => buffer)
  post({ type: 'assembled', requestId, left, right }, [left, right])
}

function openSource({ src, sourceMetadata, fallbackBlob }: SentSource) {
  return mediaSourceOfWorker(src, { metadata: sourceMetadata, fallbackBlob })
}

function post(message: DecodeAnswer, transfer: Transferable[] = []): void {
  workerScope.postMessage(message, transfer)
}
