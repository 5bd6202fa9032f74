/*
 * Brings a generated speech file into the media library, then places it on the timeline within a
 * single history command. The project id and the playhead frame are read before the first `await`,
 * so moving the playhead during the import does not shift the sound.
 */
import { newReason, TextError } from '@/base/text-error'
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { linkItems } from '@/editing/clips/links'
import { insertSpeechOnNewTrack, insertSpeechUnderClip } from '@/local-ai/synthesis/place-speech'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { resolveMediaUrl } from '@/storage/library/media-urls'

/** Into Assets and onto the timeline: under the clip, else at the playhead. Rejects with a `TextError`. */
export async function addSpeech(file: File, voice: string, clip: TimelineItem | null): Promise<void> {
  const { importMediaFromFile, currentProjectId } = MediaLibraryStore.getState()
  const frame = PlaybackStore.getState().currentFrame
  const [media] = await importMediaFromFile(file, {
    attribution: { provider: 'Quobrix voiceover', author: voice, license: 'AI-generated' },
  })
  const src = media && (await resolveMediaUrl(media.id))
  // Importing and resolving take time, and the person may have opened another project meanwhile;
  // its timeline must not receive this sound.
  const isOpen = MediaLibraryStore.getState().currentProjectId === currentProjectId
  if (!media || !src || !isOpen) throw new TextError(newReason('errors.speechNotPlaced'))
  const isPlaced = runHistoryCommand('ADD_SPEECH', () => {
    if (clip === null) return insertSpeechOnNewTrack(media, src, frame)
    if (insertSpeechUnderClip(media, src, clip.id).inserted) return true
    // No track takes sound yet.
    const start = ItemsStore.getState().itemById.get(clip.id)?.from ?? frame
    // Reached when the insertion under the clip fails: the sound starts at the clip's current
    // `from`, or at the playhead frame if the clip is gone.
    if (!insertSpeechOnNewTrack(media, src, start)) return false
    // Links the clip with whatever is selected once the insertion is done.
    linkItems([clip.id, ...SelectionStore.getState().selectedItemIds])
    return true
  })
  if (!isPlaced) throw new TextError(newReason('errors.speechNotPlaced'))
}
