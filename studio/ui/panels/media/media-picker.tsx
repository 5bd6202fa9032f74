/*
 * Shows a dialog in which one medium of the library is picked, with a search field and a button to
 * import more. `MediaPicker` holds the frame and leaves the open state to its caller. `PickerList`
 * reads the library store and filters it on each render, so items added to the store while the
 * dialog is open turn up in the list. A click on a row passes its id up through `onPick`, after
 * which the dialog asks to be closed.
 */
import { useState } from 'react'
import { foldText } from '@/base/names'
import { useStore } from '@/base/use-store'
import { formatDurationText } from '@/document/values/timecode'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { kindOfMimeType, type MediaKind } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { Input } from '@/ui/kit/input'
import { RowBlocks } from '@/ui/kit/row-blocks'
import { Skeleton } from '@/ui/kit/skeleton'
import { useTranslate } from '@/ui/kit/use-translate'
import { importLinkedFiles } from './import-media'
import { mediaIconOf } from './media-kinds'
import './media-picker.css'
import { useThumbnail } from './use-thumbnail'

interface MediaPickerProps {
  /** Shows media of one kind alone. */
  type?: MediaKind
  /** Is not offered. */
  exceptId?: string
  title?: string
  open: boolean
  onOpenChange?(open: boolean): void
  onPick(mediaId: string): void
  returnFocus?(event: Event): void
}

const ROW_HEIGHT_PX = 40

/**
 * The list is keyed by `type`, so a change of kind mounts it anew and drops the typed search.
 */
export function MediaPicker(props: MediaPickerProps) {
  const { type, exceptId, title, open, onOpenChange, onPick, returnFocus } = props
  const translate = useTranslate()
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent onCloseAutoFocus={returnFocus}>
        <DialogHeading
          title={title ?? translate('media.picker.title')}
          description={translate(type ? `media.picker.descFiltered.${type}` : 'media.picker.descAll')}
        />
        <PickerList
          key={type}
          type={type}
          exceptId={exceptId}
          onPick={(mediaId) => {
            // The caller learns of the pick before it is asked to close. Without `onOpenChange`
            // nothing here closes the dialog, and the caller has to change `open` itself.
            onPick(mediaId)
            onOpenChange?.(false)
          }}
        />
        <DialogFooter>
          <Button variant="secondary" onClick={importLinkedFiles}>
            {translate('media.library.import')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/** Mounted with the dialog, so that each search starts empty. */
function PickerList({ type, exceptId, onPick }: Pick<MediaPickerProps, 'type' | 'exceptId' | 'onPick'>) {
  const translate = useTranslate()
  const mediaItems = useStore(MediaLibraryStore, (state) => state.mediaItems)
  const isLoading = useStore(MediaLibraryStore, (state) => state.isLoading)
  const [query, setQuery] = useState('')
  // A query of spaces alone counts as no search, so the whole list stays.
  const isSearching = query.trim() !== ''
  // An item must pass all three tests. With type "audio" and the query "pier", a video called
  // pier.mp4 is left out because its kind differs. Both name and query go through `foldText`, so
  // they are compared in the same form.
  const found = mediaItems.filter(({ id, fileName, mimeType }) => {
    const matches = !isSearching || foldText(fileName).includes(foldText(query))
    return matches && id !== exceptId && (!type || kindOfMimeType(mimeType) === type)
  })
  // A search that finds nothing takes precedence over the kind: the text then speaks of the search
  // even if the library holds no media of that kind at all. `as const` keeps the key a literal
  // type that `translate` can check.
  const emptyText = isSearching
    ? 'media.picker.noSearchResults'
    : type
      ? (`media.picker.noFilesFiltered.${type}` as const)
      : 'media.picker.noFiles'
  return (
    <>
      <Input
        type="search"
        aria-label={translate('media.searchMedia')}
        placeholder={translate('media.searchMedia')}
        value={query}
        onChange={({ target }) => setQuery(target.value)}
      />
      <div className="quobrix-media-picker-list">
        {isLoading && <Skeleton className="quobrix-media-picker-row" />}
        {!isLoading && found.length === 0 && <p>{translate(emptyText)}</p>}
        <RowBlocks rows={found} rowHeight={ROW_HEIGHT_PX}>
          {(media) => <PickerRow key={media.id} media={media} onPick={() => onPick(media.id)} />}
        </RowBlocks>
      </div>
    </>
  )
}

/**
 * The icon of the kind takes the place of the picture for as long as `useThumbnail` gives none,
 * and is repeated at the end of the row in either case.
 */
function PickerRow({ media, onPick }: { media: MediaMetadata; onPick(): void }) {
  const thumbnail = useThumbnail(media)
  const Icon = mediaIconOf(media.mimeType)
  const { fileName, duration, width, height, mimeType } = media
  // Video and audio show their duration. Anything else is described by its size in pixels, for
  // instance "1920x1080".
  const isTimed = mimeType.startsWith('video/') || mimeType.startsWith('audio/')
  return (
    <button type="button" className="quobrix-media-picker-row" onClick={onPick}>
      <span>{thumbnail ? <img src={thumbnail} alt="" /> : <Icon size={16} />}</span>
      <strong data-tooltip="">{fileName}</strong>
      <small>{isTimed ? formatDurationText(duration) : `${width}x${height}`}</small>
      <Icon size={14} />
    </button>
  )
}
