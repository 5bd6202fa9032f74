/*
 * Decodes a file to mono chunks inside a worker and sends them over a port at the pace of the
 * reader. Before each chunk the decode waits while it is paused or the reader has three or more
 * unread, and messages from either side wake it.
 */
import { messageOf } from '@quobrix/agent-core/message-of'
import { workerScope } from '@/base/worker-scope'
import { decodeMonoChunks, type MonoChunk, type SoundRange } from './mono-samples'

export type MonoDecoderRequest =
  /** Numbers on the port tell how many chunks its owner has still to read. */
  | { type: 'port'; port: MessagePort }
  | { type: 'init'; file?: Blob; range?: SoundRange }
  | { type: 'pause' }
  | { type: 'resume' }

const FULL_BACKLOG = 3

let port: MessagePort | null = null
let backlog = 0
let isPaused = false
/**
 * Wakes the current wait; does nothing before the first one.
 */
let goOn = () => {}

workerScope.addEventListener('message', ({ data }: MessageEvent<MonoDecoderRequest>) => {
  if (data.type === 'port') followPort(data.port)
  else if (data.type === 'init') void decode(data.file, data.range)
  else {
    isPaused = data.type === 'pause'
    // Also called on a pause, which does no harm: the waiting loop checks its conditions again.
    goOn()
  }
})

function followPort(given: MessagePort): void {
  port = given
  port.onmessage = ({ data }: MessageEvent<number>) => {
    backlog = data
    goOn()
  }
}

async function decode(file: Blob | undefined, range?: SoundRange): Promise<void> {
  if (!file) return
  try {
    for await (const chunk of decodeMonoChunks(file, range)) {
      await readerIsReady()
      // The buffer is transferred, so the samples cannot be read here afterwards.
      port?.postMessage(chunk satisfies MonoChunk, [chunk.samples.buffer])
    }
  } catch (error) {
    workerScope.postMessage({
      type: 'error',
      message: messageOf(error),
    })
  }
}

async function readerIsReady(): Promise<void> {
  // What the reader has told meanwhile comes first.
  await new Promise((resolve) => setTimeout(resolve))
  while (isPaused || backlog >= FULL_BACKLOG) {
    await new Promise<void>((resolve) => {
      goOn = resolve
    })
  }
}
