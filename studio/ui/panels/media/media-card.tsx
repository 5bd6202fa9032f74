/*
 * Draws one asset as an option of a list and reports clicks, keys and menu requests to its owner,
 * which holds the selection. The card is memoized and lives on its props, so the owner should pass
 * handlers that keep their identity. Its content subscribes to the library store by itself, so
 * progress or a fault can redraw the picture area without the owner rendering again.
 */
import { Ellipsis, TriangleAlert } from 'lucide'
import { type KeyboardEvent, type MouseEvent, memo, useRef } from 'react'
import { useStore } from '@/base/use-store'
import { formatDurationText } from '@/document/values/timecode'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { openSourceMonitor } from '../source/open-source-monitor'
import './media-card.css'
import { startMediaDrag } from './media-drag-out'
import { mediaFault } from './media-fault'
import { mediaIconOf } from './media-kinds'
import { useThumbnail } from './use-thumbnail'

const MoreIcon = createIcon(Ellipsis, 'MoreIcon')
const MissingIcon = createIcon(TriangleAlert, 'MissingIcon')

interface MediaCardProps {
  media: MediaMetadata
  name: string
  gridArea: string
  /** From 1, among all: most have no card at a time. */
  position: number
  /**
   * The size of the whole list, which assistive technology reads together with the position.
   */
  count: number
  isSelected: boolean
  /** The one that the keyboard reaches. */
  isCurrent: boolean
  onSelect(media: MediaMetadata, event: MouseEvent | KeyboardEvent): void
  onOpenMenu(media: MediaMetadata, event: MouseEvent): void
}

export const MediaCard = memo(function MediaCard(props: MediaCardProps) {
  const { media, name, isSelected, isCurrent, onSelect, onOpenMenu } = props
  // Keeps the function that ends the current drag between the start and end events. A ref is
  // enough, since nothing drawn depends on it, and the empty function covers an end without a
  // start.
  const endDrag = useRef(() => {})
  return (
    <div className="quobrix-media-place" style={{ gridArea: props.gridArea }}>
      <div
        className="quobrix-media-card"
        role="option"
        aria-selected={isSelected}
        aria-posinset={props.position}
        aria-setsize={props.count}
        tabIndex={isCurrent ? 0 : -1}
        data-media-id={media.id}
        draggable
        onClick={(event) => onSelect(media, event)}
        onDoubleClick={() => openSourceMonitor(media.id)}
        onKeyDown={(event) => {
          // On a selected card the key is left alone, so it keeps its default and whatever
          // handlers further up make of it. On another card it selects, and the default is stopped
          // because Space would scroll the list.
          if (event.key !== ' ' || isSelected) return
          event.preventDefault()
          onSelect(media, event)
        }}
        onContextMenu={(event) => onOpenMenu(media, event)}
        onDragStart={(event) => {
          endDrag.current = startMediaDrag(event, media)
        }}
        onDragEnd={() => endDrag.current()}
      >
        <CardContent media={media} name={name} />
      </div>
      <MenuButton onOpen={(event) => onOpenMenu(media, event)} />
    </div>
  )
})

/** For the pointer alone: the keyboard opens the menu on the card itself, and a list holds nothing but its options. */
function MenuButton({ onOpen }: { onOpen(event: MouseEvent): void }) {
  // Stopping the default of the mouse press keeps the focus where it is, so a click here does not
  // take it away from the card.
  return (
    <Button
      variant="secondary"
      size="icon-xs"
      tabIndex={-1}
      aria-hidden="true"
      onMouseDown={(event) => event.preventDefault()}
      onClick={onOpen}
    >
      <MoreIcon />
    </Button>
  )
}

function CardContent({ media, name }: Pick<MediaCardProps, 'media' | 'name'>) {
  const translate = useTranslate()
  const thumbnail = useThumbnail(media)
  // Decides which codec counts: a sound is judged by its audio codec, anything else by its video
  // codec.
  const isSound = media.mimeType.startsWith('audio/')
  const fault = useStore(MediaLibraryStore, (state) => mediaFault(state, media.id, isSound))
  // Narrower than a fault: an unsupported codec or an orphaned clip also gives a fault text, but
  // does not mark the picture as missing.
  const isMissing = useStore(MediaLibraryStore, (state) => media.id in state.brokenMediaInfo)
  // Null hides the bar, while 0 shows an empty one for work that has just begun.
  const progress = useStore(MediaLibraryStore, (state) => runningProgress(state, media.id))
  const Icon = mediaIconOf(media.mimeType)
  return (
    <>
      <div className="quobrix-media-picture" data-missing={isMissing || undefined}>
        {thumbnail ? <img src={thumbnail} alt="" draggable={false} /> : !fault && <Icon size={20} />}
        {fault && (
          <span className="quobrix-media-missing">
            <MissingIcon size={14} />
            {translate(fault)}
          </span>
        )}
        {media.duration > 0 && <time aria-hidden="true">{formatDurationText(media.duration)}</time>}
        {progress !== null && <progress max={1} value={progress} aria-label={name} />}
      </div>
      <div className="quobrix-media-name">
        {thumbnail && <Icon size={12} />}
        <span data-tooltip="">{name}</span>
      </div>
    </>
  )
}

/** Of the work on the medium that runs now, from 0 to 1. */
function runningProgress(library: ReturnType<typeof MediaLibraryStore.getState>, id: string): number | null {
  // The first running job in this order wins, so a transcription at 0.4 hides a proxy at 0.9. A
  // job that has not reported a number yet counts as 0.
  if (library.transcriptStatus[id] === 'transcribing') return library.transcriptProgress[id]?.progress ?? 0
  if (library.proxyStatus[id] === 'generating') return library.proxyProgress[id] ?? 0
  if (library.interpolationStatus[id] === 'generating') return library.interpolationProgress[id] ?? 0
  if (library.upscaleStatus[id] === 'generating') return library.upscaleProgress[id] ?? 0
  return null
}
