/*
 * Lets one media item of a given kind be chosen from the library store, or a new one be brought in
 * from a picked file. Both ways end in the same `onChange` with a media id. The caller holds the
 * chosen value; the only state kept here is whether an import is running.
 */
import { LoaderCircle, Upload } from 'lucide'
import { useState } from 'react'
import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { useStore } from '@/base/use-store'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { CompactChoice } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import { pickPlainFiles } from '../media/import-media'

const UploadIcon = createIcon(Upload, 'UploadIcon')
const BusyIcon = createIcon(LoaderCircle, 'BusyIcon')

interface MediaAssetPickerProps {
  kind: 'audio' | 'image'
  /** A media id. */
  value: string | null
  onChange(mediaId: string): void
  label: string
  /** Shown while there is nothing to choose. */
  empty: string
}

/** One of the project's assets, or a new one from a file. */
export function MediaAssetPicker({ kind, value, onChange, label, empty }: MediaAssetPickerProps) {
  const translate = useTranslate()
  const mediaItems = useStore(MediaLibraryStore, (state) => state.mediaItems)
  const [isImporting, setImporting] = useState(false)
  // The slash belongs to the prefix: kind 'audio' keeps 'audio/mpeg' and drops 'video/mp4'.
  const choices = mediaItems.filter(({ mimeType }) => mimeType.startsWith(`${kind}/`))
  const upload = async () => {
    const [file] = await pickPlainFiles({ accept: `${kind}/*`, multiple: false })
    // Nothing picked ends here, before the busy state is set, and without a notice.
    if (!file) return
    setImporting(true)
    try {
      const [media] = await MediaLibraryStore.getState().importMediaFromFile(file)
      // The type is checked again after the import, since `accept` is only a hint to the file
      // dialog. A file of another kind is not handed to the caller.
      if (media?.mimeType.startsWith(`${kind}/`)) onChange(media.id)
      else notices.error(translate('editor.create.avatar.uploadFailed'))
    } catch (error) {
      notices.error(translate('editor.create.avatar.uploadFailed'), {
        description: errorText(error as Error),
      })
    } finally {
      // Runs after success and failure alike; without it the upload button would stay disabled
      // after a failed import.
      setImporting(false)
    }
  }
  return (
    <div className="quobrix-generate-asset">
      <CompactChoice
        aria-label={label}
        placeholder={choices.length === 0 ? empty : label}
        value={choices.find(({ id }) => id === value)?.id ?? ''}
        disabled={choices.length === 0}
        options={choices.map(({ id, fileName }) => [id, fileName])}
        onChange={onChange}
      />
      <Button variant="secondary" size="xs" disabled={isImporting} onClick={upload}>
        {isImporting ? <BusyIcon className="quobrix-spinning" /> : <UploadIcon />}
        {translate('editor.create.avatar.upload')}
      </Button>
    </div>
  )
}
