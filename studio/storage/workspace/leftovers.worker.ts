/*
 * Clears leftovers apart from the page: a message brings the folders, and the one answer carries
 * `error` only when the removal failed.
 */
import { workerScope } from '@/base/worker-scope'
import { removeLeftovers } from './leftovers'

export interface LeftoversAnswer {
  error?: string
}

workerScope.addEventListener('message', async ({ data }) => {
  // The page ends the worker with the workspace.
  const answer = await removeLeftovers(data, new AbortController().signal).then(
    (): LeftoversAnswer => ({}),
    (error: Error): LeftoversAnswer => ({ error: error.message }),
  )
  workerScope.postMessage(answer)
})
