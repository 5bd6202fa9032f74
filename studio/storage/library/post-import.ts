import { scheduleBackgroundWork } from '@/base/background-work'
import { libraryPorts } from '../ports'
import type { MediaMetadata } from '../records'
import { needsCustomAudioDecoder } from './audio-codecs'

type ImportListener = (media: MediaMetadata, file: Blob) => void

const DECODE_DELAY_MS = 600
const CONFORM_DELAY_MS = 2_200

const listeners = new Set<ImportListener>()

/** Later folders prepare here what they show of new media. Answers the removal. */
export function onMediaImported(listener: ImportListener): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Makes a new medium quick to preview. Failures stay here: the import is done. */
export function schedulePostImportWork(file: Blob, media: MediaMetadata): void {
  if (needsCustomAudioDecoder(audioCodecOf(media))) {
    scheduleBackgroundWork(() => decodeSound(media.id, file), { priority: 'warm', delayMs: DECODE_DELAY_MS })
    scheduleBackgroundWork(() => libraryPorts.startBackgroundAudioConform(media.id, file), {
      priority: 'heavy',
      delayMs: CONFORM_DELAY_MS,
    })
  }
  for (const listener of listeners) listener(media, file)
}

/** Nothing for a medium without sound. */
export function audioCodecOf(media: MediaMetadata | undefined): string | undefined {
  if (media?.mimeType.startsWith('video/')) return media.audioCodec
  return media?.mimeType.startsWith('audio/') ? media.codec : undefined
}

async function decodeSound(mediaId: string, file: Blob): Promise<void> {
  await libraryPorts.loadDecodedPreviewAudio(mediaId, file)
}
