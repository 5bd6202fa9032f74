/*
 * Opens a film's file for the subtitle picker and puts failures into words.
 * `extractEmbeddedSubtitles` fetches the file and stores it with its medium, which is what makes
 * the dialog appear; if that fails, a notice appears instead. `extractionErrorText` also serves
 * the picker while it reads the tracks, and it does more than word the error: it marks missing or
 * forbidden files as broken in the library.
 */
import { notices } from '@/base/notices'
import { createStore } from '@/base/store'
import { errorText, newReason, reasonOf } from '@/base/text-error'
import { translate } from '@/base/translate'
import { MediaFileAccessError } from '@/storage/library/import-errors'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'

interface PickerState {
  /** Null while the dialog is closed. */
  media: MediaMetadata | null
  /**
   * Set and cleared together with `media`.
   */
  blob: Blob | null
  errorMessage: string | null
  /** Its file is being opened. */
  extractingId: string | null
  /** Where the keys go after the dialog; nowhere special unless the one who asked says so. */
  returnFocus?(event: Event): void
  setError(message: string): void
  close(): void
}

export const EmbeddedSubtitlePickerStore = createStore<PickerState>((set) => ({
  media: null,
  blob: null,
  errorMessage: null,
  extractingId: null,
  setError: (errorMessage) => set({ errorMessage }),
  // `returnFocus` is left as it is; the next opening writes it anew.
  close: () => set({ media: null, blob: null, errorMessage: null }),
}))

const CONTAINERS_WITH_TEXT: readonly string[] = ['video/x-matroska', 'video/webm']

/**
 * Goes by the container type alone, so true does not promise that a track is inside.
 */
export function canHoldSubtitles({ mimeType }: MediaMetadata): boolean {
  return CONTAINERS_WITH_TEXT.includes(mimeType)
}

/** Offers the subtitle tracks inside the file. */
export async function extractEmbeddedSubtitles(
  media: MediaMetadata,
  returnFocus?: PickerState['returnFocus'],
): Promise<void> {
  // Set before the first await, so the wait can be shown at once.
  EmbeddedSubtitlePickerStore.setState({ extractingId: media.id })
  try {
    const { mediaLibraryService } = await import('@/storage/library/media-library-service')
    const blob = await mediaLibraryService.getMediaFile(media)
    // Thrown so that a missing file takes the same path as other access errors and is marked
    // broken.
    if (!blob)
      throw new MediaFileAccessError('file_missing', newReason('errors.missing', { name: media.fileName }))
    EmbeddedSubtitlePickerStore.setState({ media, blob, errorMessage: null, returnFocus })
  } catch (error) {
    notices.error(extractionErrorText(error, media))
  } finally {
    EmbeddedSubtitlePickerStore.setState({ extractingId: null })
  }
}

/** A file that has gone or is locked is then offered to be found again. */
export function extractionErrorText(error: unknown, { id, fileName: name }: MediaMetadata): string {
  const { markMediaBroken } = MediaLibraryStore.getState()
  const code = error instanceof MediaFileAccessError ? error.code : codeOfPageError(error)
  // `unknown` gets a text but no mark. Errors without a known code show their own text, with the
  // general one as fallback.
  switch (code) {
    case 'permission_denied':
      markMediaBroken(id, { reason: 'permission_denied' })
      return translate('media.card.subtitlesNeedPermission', { name })
    case 'file_missing':
      markMediaBroken(id, { reason: 'file_missing' })
      return translate('media.card.subtitlesFileMissing', { name })
    case 'unknown':
      return translate('media.card.subtitlesCannotRead', { name })
    default:
      return errorText(reasonOf(error), translate('media.card.subtitlesExtractFailed'))
  }
}

function codeOfPageError(error: unknown): MediaFileAccessError['code'] | undefined {
  if (!(error instanceof DOMException)) return undefined
  // Other names give undefined, which leads to the general text.
  return {
    NotAllowedError: 'permission_denied',
    SecurityError: 'permission_denied',
    NotFoundError: 'file_missing',
    NotReadableError: 'unknown',
  }[error.name] as MediaFileAccessError['code'] | undefined
}
