/*
 * Runs each posted request on the worker's own thread and answers with its result or, when the
 * work throws, with the error's message.
 */
import { messageOf } from '@quobrix/agent-core/message-of'
import { workerScope } from '@/base/worker-scope'
import type { MusicRequest } from '../records'
import { runMusicRequest } from './run-music-request'

workerScope.addEventListener('message', ({ data }: MessageEvent<MusicRequest & { id: number }>) => {
  try {
    const result = runMusicRequest(data)
    const transfer = 'channels' in result && Array.isArray(result.channels) ? result.channels : []
    // A buffer listed twice would make postMessage throw, so the set keeps one of each.
    const buffers = new Set(transfer.map(({ buffer }) => buffer as ArrayBuffer))
    workerScope.postMessage({ ok: true, result }, [...buffers])
  } catch (error) {
    workerScope.postMessage({ ok: false, message: messageOf(error) })
  }
})
