import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { DEFAULT_CANVAS } from '@/document/values/default-canvas'
import { fileTypeOf, validateImportFile } from '@/storage/library/import-file'
import type { CreationFootage, ProjectFrame } from '../records'
import { projectFrameFor } from './project-frame'

const log = createLogger('CreationFootage')

/** What a new project needs to know of the file it is made for. Rejects with a `TextError`. */
export async function prepareCreationFootage(file: File): Promise<CreationFootage> {
  const check = validateImportFile(file)
  if (!check.valid) throw new TextError(check.reason)
  const { mimeType, kind } = fileTypeOf(file)
  if (kind !== 'video' && kind !== 'audio') throw new TextError(newReason('errors.needsSpeech'))
  const { settings, durationSeconds } = await readFootageSettings(file, mimeType)
  return {
    file,
    mediaType: kind,
    projectSettings: settings ?? DEFAULT_CANVAS,
    ...(durationSeconds && { durationSeconds }),
  }
}

/** The frame that suits a video. A file that cannot be read gives nothing: the import tells why. */
async function readFootageSettings(
  file: File,
  mimeType: string,
): Promise<{ settings: ProjectFrame | null; durationSeconds?: number }> {
  try {
    const { processMedia } = await import('@/media/workers/media-processor')
    const { metadata } = await processMedia(file, mimeType, { generateThumbnail: false, fastMetadata: true })
    if (metadata.type === 'image') return { settings: null }
    const durationSeconds = metadata.duration && metadata.duration > 0 ? metadata.duration : undefined
    return { settings: metadata.type === 'video' ? projectFrameFor(metadata) : null, durationSeconds }
  } catch (error) {
    log.warn(`Could not read the frame of ${file.name}`, error)
    return { settings: null }
  }
}

/** Something that speech can be in. A file without a type is known by its name. */
export function holdsSpeech(file: { name: string; type?: string }): boolean {
  const { kind } = fileTypeOf(file)
  return kind === 'video' || kind === 'audio'
}
