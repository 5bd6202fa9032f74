import { notices } from '@/base/notices'
import { createStore } from '@/base/store'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { ImportedMedia } from '@/storage/records'
import { registerLeaveBlocker } from '@/ui/shell/home/leave-blockers'

type ImportStep = () => Promise<readonly ImportedMedia[]>

export interface ImportQueue {
  /** Steps of the imports under way; both are 0 without one. */
  done: number
  total: number
  /** The newest medium from before them. */
  newestBefore?: string
}

export const ImportQueueStore = createStore<ImportQueue>(() => ({ done: 0, total: 0 }))

/** `settle` gets what the step imported; nothing when it failed or was given up. */
const waiting: { step: ImportStep; settle(media: readonly ImportedMedia[]): void }[] = []

/** The more wait, the more are read side by side. */
const MOST_AT_ONCE = 8
const WAITING_FOR_EACH = 4

const underWay = new Set<Promise<void>>()

/** The person sees how much is still to come and can stop it. */
export async function importInTurn(steps: readonly ImportStep[]): Promise<ImportedMedia[]> {
  const isRunning = waiting.length > 0 || ImportQueueStore.getState().total > 0
  const imports = steps.map(
    (step) => new Promise<readonly ImportedMedia[]>((settle) => waiting.push({ step, settle })),
  )
  ImportQueueStore.setState(({ total }) => ({ total: total + steps.length }))
  if (!isRunning) void workOff()
  return (await Promise.all(imports)).flat()
}

/** What is being read now still arrives. */
export function stopImport(): void {
  giveUpWaiting()
  ImportQueueStore.setState(({ done }) => ({ total: done + underWay.size }))
}

async function workOff(): Promise<void> {
  const { currentProjectId: projectId, mediaItems } = MediaLibraryStore.getState()
  ImportQueueStore.setState({ newestBefore: mediaItems[0]?.id })
  const allowLeaving = registerLeaveBlocker({
    outlivesSequence: true,
    id: 'import',
    title: translate('media.import.leaveTitle'),
    description: translate('media.import.leave'),
  })
  const run = async ({ step, settle }: (typeof waiting)[number]) => {
    const media = await step().catch((error: Error) => {
      notices.error(errorText(error))
      return []
    })
    settle(media)
    if (MediaLibraryStore.getState().currentProjectId !== projectId) giveUpWaiting()
    ImportQueueStore.setState(({ done }) => ({ done: done + 1 }))
  }
  while (waiting.length + underWay.size > 0) {
    const atOnce = Math.min(MOST_AT_ONCE, Math.ceil(waiting.length / WAITING_FOR_EACH))
    for (const next of waiting.splice(0, atOnce - underWay.size)) {
      const importing = run(next).finally(() => underWay.delete(importing))
      underWay.add(importing)
    }
    await Promise.race(underWay)
  }
  ImportQueueStore.setState({ done: 0, total: 0 })
  allowLeaving()
}

function giveUpWaiting(): void {
  for (const { settle } of waiting.splice(0)) settle([])
}
