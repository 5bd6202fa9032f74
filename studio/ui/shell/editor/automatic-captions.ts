import { useEffect } from 'react'
import { createLogger } from '@/base/logger'
import { agentEditingLock } from '@/conversation/session/editing-lock'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem } from '@/document/records'
import { followEdit } from '@/executor/core/edit-followers'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { isSpeechClip, isTranscriptCaption, uniqueLinkedClips } from '@/text/captions/caption-items'

const log = createLogger('AutomaticCaptions')

/** Clips whose words are known get captions, unless the person took them away. */
export function useAutomaticCaptions(projectId: string, isOpen: boolean): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another project has other clips.
  useEffect(() => (isOpen ? followNewClips() : undefined), [projectId, isOpen])
}

/** Answers how to end it. Each clip is asked for once. */
export function followNewClips(): () => void {
  const asked = new Set<string>()
  const look = () => {
    const { transcriptStatus, brokenMediaIds } = MediaLibraryStore.getState()
    const fresh = ItemsStore.getState()
      .items.filter(isSpeechClip)
      .filter(({ id, mediaId }) => transcriptStatus[mediaId] === 'ready' && !asked.has(`${id}:${mediaId}`))
      .filter(({ mediaId }) => !brokenMediaIds.includes(mediaId))
    if (fresh.length === 0) return
    for (const { id, mediaId } of fresh) asked.add(`${id}:${mediaId}`)
    const bare = withoutCaptions(fresh)
    for (const mediaId of new Set(bare.map((clip) => clip.mediaId))) {
      const clipIds = uniqueLinkedClips(bare, mediaId).map(({ id }) => id)
      followEdit(attachCaptions(mediaId, clipIds))
    }
  }
  // An edit while the agent prepares one would make it read everything anew.
  const lookUnlessLocked = () => {
    if (!agentEditingLock.locked) look()
  }
  let isWaiting = false
  let isOver = false
  /** Once an edit is whole: the pieces of a cut clip bring their captions along by then. */
  const lookAfterEdit = () => {
    if (isWaiting) return
    isWaiting = true
    queueMicrotask(() => {
      isWaiting = false
      if (!isOver) look()
    })
  }
  const endings = [
    ItemsStore.subscribe(({ items }, before) => {
      if (items !== before.items) lookAfterEdit()
    }),
    MediaLibraryStore.subscribe(({ transcriptStatus }, before) => {
      if (transcriptStatus !== before.transcriptStatus) lookUnlessLocked()
    }),
    agentEditingLock.subscribe(lookUnlessLocked),
  ]
  lookUnlessLocked()
  return () => {
    isOver = true
    for (const end of endings) end()
  }
}

/** Linked clips share the captions of one of them. */
function withoutCaptions<Clip extends TimelineItem>(clips: readonly Clip[]): Clip[] {
  const { items, itemById } = ItemsStore.getState()
  const captioned = new Set(
    items.filter(isTranscriptCaption).flatMap(({ source: { clipId } }) => {
      return [clipId, itemById.get(clipId)?.linkedGroupId ?? clipId]
    }),
  )
  return clips.filter(({ id, linkedGroupId = id }) => !captioned.has(id) && !captioned.has(linkedGroupId))
}

async function attachCaptions(mediaId: string, clipIds: readonly string[]): Promise<void> {
  try {
    const { mediaTranscriptionService } = await import('@/text/speech/transcription')
    await mediaTranscriptionService.enableTranscriptCaptions(mediaId, {
      clipIds,
      selectUpdatedClips: false,
      automatic: true,
    })
  } catch (error) {
    log.warn('Captions could not be added', { mediaId, error })
  }
}
