/*
 * Plans traces off the main thread, answering each request message with its result.
 */
import { workerScope } from '@/base/worker-scope'
import { planTrace, type TraceRequest } from './trace-plan'

workerScope.addEventListener('message', (event: MessageEvent<TraceRequest>) => {
  workerScope.postMessage(planTrace(event.data))
})
