/*
 * Shows the library as a grid of cards and handles selection, keys, the marquee, the context menu
 * and the dialogs that it opens. The selection lives in MediaLibraryStore; the menu and dialogs
 * are local state. No card is drawn until useCardPlaces has measured the grid, and then just those
 * near the view, the current one and the focused one. Indexes in the list become cells through
 * cellOf, which leaves a gap for awaited imports, so drawing, marquee and list size have to share
 * it.
 */
import { type KeyboardEvent, type MouseEvent, useCallback, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { Point } from '@/base/geometry'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import type { AssetOrganization } from '@/document/records'
import { clipsUsing } from '@/storage/library/media-clips'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { kindOfMimeType } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'
import { ConfirmDialog } from '@/ui/kit/alert-dialog'
import { ContextMenu } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { CardMenu } from './card-menu'
import { gridAreaOf, isNearView, isTouched, listStyle, useCardPlaces } from './card-places'
import { deleteMediaWithClips } from './delete-media'
import type { ImportQueue } from './import-queue'
import { MediaCard } from './media-card'
import { MediaInfoDialog } from './media-info-dialog'
import { MediaMarquee, startMediaMarquee } from './media-marquee'
import { MediaPicker } from './media-picker'
import { OrganizeDialog } from './organize-dialog'
import { placeAtPlayhead, toDroppedMedia } from './place-at-playhead'
import { replaceInFilm } from './replace-in-film'

interface MediaGridProps {
  media: readonly MediaMetadata[]
  organization: AssetOrganization
  /** Imports whose cards have their places already, so that those behind them do not move. */
  awaited: ImportQueue | null
}

interface DeleteMediaDialogProps {
  media: readonly MediaMetadata[]
  onClose(): void
  returnFocus(event: Event): void
}

/** The cards with their selection, their menu and what it opens. */
export function MediaGrid({ media, organization, awaited }: MediaGridProps) {
  const translate = useTranslate()
  const selectedIds = useStore(MediaLibraryStore, (state) => state.selectedMediaIds)
  const [menu, setMenu] = useState<{ at: Point; media: MediaMetadata } | null>(null)
  const [info, setInfo] = useState<MediaMetadata | null>(null)
  // As with the other dialogs, null means closed. The targets are taken when the dialog opens, so
  // a later change of the selection does not alter what it acts on.
  const [organized, setOrganized] = useState<readonly MediaMetadata[] | null>(null)
  const [replaced, setReplaced] = useState<MediaMetadata | null>(null)
  const [deleted, setDeleted] = useState<readonly MediaMetadata[] | null>(null)
  /** Where a selection with Shift begins. */
  const anchorId = useRef<string | undefined>(undefined)
  const grid = useElement<HTMLDivElement>()
  const places = useCardPlaces(grid)
  /** It stays built wherever the view goes: without its card the keys would reach the timeline. */
  const [focusedId, setFocusedId] = useState<string | undefined>(undefined)
  /** After a dialog the keys must not reach the timeline, where Delete means its clips. */
  const returnFocus = (event: Event) => {
    // Replaces the dialog's own return of focus. The card in the tab order gets it, or the grid
    // itself when there is none.
    event.preventDefault()
    const current = grid.current?.querySelector<HTMLElement>('[data-media-id][tabindex="0"]')
    ;(current ?? grid.current)?.focus()
  }
  const mediaIds = useMemo(() => new Set(media.map(({ id }) => id)), [media])
  // The most recently added id of the selection that is also listed: with [a, b, c] selected and c
  // filtered out, it is b. Without one the first card takes over, so Tab can still reach the list;
  // an empty list gives undefined.
  const currentId = selectedIds.findLast((id) => mediaIds.has(id)) ?? media[0]?.id
  const labels = useMemo(
    () => new Map(organization.assets.map(({ assetId, label }) => [assetId, label])),
    [organization],
  )
  const selectedIdSet = new Set(selectedIds)
  const selected = media.filter(({ id }) => selectedIdSet.has(id))
  // A card of the selection stands for all selected cards in the list, in list order; a card
  // outside it stands for itself alone.
  const targetsOf = (target: MediaMetadata) => (selected.includes(target) ? selected : [target])
  // The gap lies just before the first card that is older than the imports. With that card at
  // index 2, a total of 5 and 2 done, cards 0 and 1 keep their cells and card 2 moves to cell 5.
  // Without a queue, or when that card is not listed, the gap is 0 and cells equal indexes.
  const firstOld = awaited ? media.findIndex(({ id }) => id === awaited.newestBefore) : -1
  const awaitedCount = awaited && firstOld >= 0 ? awaited.total - awaited.done : 0
  const cellOf = (at: number) => (at < firstOld ? at : at + awaitedCount)

  // The same while the selection changes, so that only the cards concerned are drawn anew.
  const select = useCallback(
    ({ id }: MediaMetadata, { shiftKey, ctrlKey, metaKey }: MouseEvent | KeyboardEvent) => {
      // Takes the range between the anchor and this card, both included: an anchor at 4 and a
      // click at 1 give slice(1, 5). The anchor stays, so the next click with Shift measures from
      // the same card.
      if (shiftKey && anchorId.current !== undefined) {
        const ids = media.map((entry) => entry.id)
        const ends = [ids.indexOf(anchorId.current), ids.indexOf(id)]
        return selectMedia(ids.slice(Math.min(...ends), Math.max(...ends) + 1))
      }
      anchorId.current = id
      // Read at the time of the call, because a selection taken from the render would make the
      // callback change with it and redraw all built cards.
      const { selectedMediaIds } = MediaLibraryStore.getState()
      const others = selectedMediaIds.filter((other) => other !== id)
      // A plain click makes this card the whole selection. With Ctrl or Meta it is toggled: others
      // is shorter only when the card was selected, and then it is taken out; otherwise it goes to
      // the end, which makes it the current one.
      if (!ctrlKey && !metaKey) selectMedia([id])
      else selectMedia(others.length < selectedMediaIds.length ? others : [...others, id])
    },
    [media],
  )
  const openMenu = useCallback((target: MediaMetadata, event: MouseEvent) => {
    event.preventDefault()
    // A card outside the selection is selected first, so that the menu acts on what is seen as
    // selected. Within the selection nothing changes.
    if (!MediaLibraryStore.getState().selectedMediaIds.includes(target.id)) selectMedia([target.id])
    setMenu({ at: { x: event.clientX, y: event.clientY }, media: target })
  }, [])
  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    const { mediaId } = (event.target as HTMLElement).dataset
    // What Enter and Delete act on: the selected cards that are listed, or else the card that the
    // key came from.
    const chosen = selected.length > 0 ? selected : media.filter(({ id }) => id === mediaId)
    // Steps in list indexes; a row up or down is as many cards as there are columns.
    const steps: Record<string, number> = {
      ArrowLeft: -1,
      ArrowRight: 1,
      ArrowUp: -(places?.columns ?? 0),
      ArrowDown: places?.columns ?? 0,
    }
    // It is -1 when the key comes from the grid itself, and the arrows are then left alone.
    const at = media.findIndex(({ id }) => id === mediaId)
    if (at >= 0 && event.key in steps) {
      // Also at the last card: the playhead has the same keys.
      event.preventDefault()
      const next = media[at + steps[event.key]!]
      if (!next) return
      // The next card may lie outside the built range. Drawing it at once makes sure that the
      // lookup below finds an element to focus.
      flushSync(() => setFocusedId(next.id))
      grid.current.querySelector<HTMLElement>(`[data-media-id="${CSS.escape(next.id)}"]`)!.focus()
      // The event goes along, so an arrow with Shift extends the range from the anchor.
      select(next, event)
    } else if (event.key.toLowerCase() === 'a' && (event.ctrlKey || event.metaKey)) {
      event.preventDefault()
      // Takes what is listed, so assets hidden by a filter stay out.
      selectMedia(media.map(({ id }) => id))
    } else if (event.key === 'Enter' && chosen.length > 0) {
      void placeAtPlayhead(toDroppedMedia(chosen))
    } else if ((event.key === 'Delete' || event.key === 'Backspace') && chosen.length > 0) {
      // The clips on the timeline have the same key.
      event.stopPropagation()
      setDeleted(chosen)
    }
  }
  return (
    <>
      <div
        ref={grid}
        className="quobrix-media-grid"
        role="listbox"
        tabIndex={-1}
        aria-multiselectable
        aria-label={translate('editor.panels.assets')}
        onKeyDown={pressKey}
        style={places ? listStyle(places, cellOf(media.length)) : undefined}
        onFocus={({ target }) => setFocusedId(target.dataset.mediaId)}
        onPointerDown={(event) => {
          const isOnCard = (event.target as HTMLElement).closest('[data-media-id]')
          if (event.button !== 0 || isOnCard || !places) return
          // Cards are tested by their cells and not by their elements, so those that are not built
          // can be caught too.
          startMediaMarquee(event, (from, to) =>
            selectMedia(media.flatMap(({ id }, at) => (isTouched(cellOf(at), places, from, to) ? [id] : []))),
          )
        }}
      >
        {places &&
          media.map((entry, at) => {
            const { id } = entry
            const cell = cellOf(at)
            // The current card holds the tab stop of the list and the focused one holds the keys,
            // so both stay built when they are scrolled out of view.
            const isBuilt = isNearView(cell, places) || id === currentId || id === focusedId
            return (
              isBuilt && (
                <MediaCard
                  key={id}
                  media={entry}
                  name={labels.get(id) ?? entry.fileName}
                  gridArea={gridAreaOf(cell, places)}
                  position={at + 1}
                  count={media.length}
                  isSelected={selectedIdSet.has(id)}
                  isCurrent={id === currentId}
                  onSelect={select}
                  onOpenMenu={openMenu}
                />
              )
            )
          })}
        <MediaMarquee />
      </div>
      <ContextMenu at={menu?.at ?? null} onClose={() => setMenu(null)}>
        {menu && (
          <CardMenu
            media={menu.media}
            targets={targetsOf(menu.media)}
            onShowInfo={() => setInfo(menu.media)}
            onOrganize={() => setOrganized(targetsOf(menu.media))}
            onReplace={() => setReplaced(menu.media)}
            onDelete={() => setDeleted(targetsOf(menu.media))}
            returnFocus={returnFocus}
          />
        )}
      </ContextMenu>
      {replaced && (
        <MediaPicker
          open
          title={translate('media.card.replace')}
          type={kindOfMimeType(replaced.mimeType) ?? undefined}
          exceptId={replaced.id}
          onOpenChange={() => setReplaced(null)}
          onPick={(mediaId) => void replaceInFilm(replaced, mediaId)}
          returnFocus={returnFocus}
        />
      )}
      {info && <MediaInfoDialog media={info} onClose={() => setInfo(null)} returnFocus={returnFocus} />}
      {organized && (
        <OrganizeDialog media={organized} onClose={() => setOrganized(null)} returnFocus={returnFocus} />
      )}
      {deleted && (
        <DeleteMediaDialog media={deleted} onClose={() => setDeleted(null)} returnFocus={returnFocus} />
      )}
    </>
  )
}

function selectMedia(selectedMediaIds: string[]): void {
  MediaLibraryStore.setState({ selectedMediaIds })
}

/** Files do not come back by undo, so the person is told what goes with them. */
function DeleteMediaDialog({ media, onClose, returnFocus }: DeleteMediaDialogProps) {
  const translate = useTranslate()
  const ids = useMemo(() => media.map(({ id }) => id), [media])
  // Linked clips count once: three clips, two of which share a linkedGroupId, make 2.
  const clipCount = useMemo(
    () => new Set(clipsUsing(ids).map((clip) => clip.linkedGroupId ?? clip.id)).size,
    [ids],
  )
  // These get a sentence of their own in the description; at 0 it is false and filtered out before
  // the join.
  const linkedCount = media.filter(({ storageType }) => storageType === 'handle').length
  return (
    <ConfirmDialog
      title={translate('media.delete.title', { count: media.length, name: media[0]?.fileName })}
      description={[
        clipCount > 0
          ? translate('media.delete.inUse', { count: clipCount })
          : translate('media.delete.unused'),
        linkedCount > 0 && translate('media.delete.linkedStays', { count: linkedCount }),
      ]
        .filter(Boolean)
        .join(' ')}
      action={translate('common.delete')}
      onConfirm={() => deleteMediaWithClips(ids)}
      onOpenChange={(isOpen) => !isOpen && onClose()}
      onCloseAutoFocus={returnFocus}
    />
  )
}
