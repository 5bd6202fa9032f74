/*
 * Answers each message by running the walk it names. A failed walk is posted as `error` instead of
 * being left as a rejection, so the page gets an answer either way.
 */
import { workerScope } from '@/base/worker-scope'
import { folderWalks, type WalkAnswer, type WalkQuestion } from './folder-walks'

workerScope.addEventListener('message', async ({ data }) => {
  const { walk, request } = data as WalkQuestion
  // The page ends the worker with the workspace.
  const { signal } = new AbortController()
  const run = folderWalks[walk] as (request: unknown, signal: AbortSignal) => Promise<unknown>
  const answer = await run(request, signal).then(
    (result): WalkAnswer => ({ result }),
    (error): WalkAnswer => ({ error }),
  )
  workerScope.postMessage(answer)
})
