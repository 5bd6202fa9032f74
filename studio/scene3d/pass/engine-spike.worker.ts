/*
 * Runs one engine spike for each message and posts back either its result or the text of the error
 * that stopped it.
 */
import { messageOf } from '@quobrix/agent-core/message-of'
import { workerScope } from '@/base/worker-scope'
import { type EngineSpikeOptions, runEngineSpike } from './engine-spike'

workerScope.addEventListener('message', async ({ data }: MessageEvent<EngineSpikeOptions>) => {
  try {
    workerScope.postMessage({ ok: true, result: await runEngineSpike(data) })
  } catch (error) {
    workerScope.postMessage({ ok: false, error: messageOf(error) })
  }
})
