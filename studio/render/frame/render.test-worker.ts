import { messageOf } from '@quobrix/agent-core/message-of'
import { workerScope } from '@/base/worker-scope'
import type { ExportComposition } from '@/media/records'
import { openTestRenderer } from './renderer-fixture'

/** Answers the pixel in the middle of the first frame, or why it can't be drawn here. */
workerScope.addEventListener('message', async ({ data }) => {
  const composition = data as ExportComposition
  try {
    const { orchestrator, pixelsAt } = await openTestRenderer(composition)
    workerScope.postMessage(await pixelsAt(0, [composition.width / 2, composition.height / 2]))
    orchestrator.dispose()
  } catch (error) {
    workerScope.postMessage(messageOf(error))
  }
})
