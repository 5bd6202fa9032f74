import { Fragment, type KeyboardEvent, type MouseEvent, useCallback, useMemo, useRef, useState } from 'react'
import type { Point } from '@/base/geometry'
import { useStore } from '@/base/use-store'
import type { AssetOrganization } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { ContextMenu } from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import { CardMenu } from './card-menu'
import { DeleteMediaDialog } from './delete-media-dialog'
import type { ImportQueue } from './import-queue'
import { MediaCard } from './media-card'
import { MediaInfoDialog } from './media-info-dialog'
import { MediaMarquee, startMediaMarquee } from './media-marquee'
import { OrganizeDialog } from './organize-dialog'
import { placeAtPlayhead } from './place-at-playhead'

interface MediaGridProps {
  media: readonly MediaMetadata[]
  organization: AssetOrganization
  /** Imports whose cards have their places already, so that those behind them do not move. */
  awaited: ImportQueue | null
}

/** The cards with their selection, their menu and what it opens. */
export function MediaGrid({ media, organization, awaited }: MediaGridProps) {
  const translate = useTranslate()
  const selectedIds = useStore(MediaLibraryStore, (state) => state.selectedMediaIds)
  const [menu, setMenu] = useState<{ at: Point; media: MediaMetadata } | null>(null)
  const [info, setInfo] = useState<MediaMetadata | null>(null)
  const [organized, setOrganized] = useState<readonly MediaMetadata[] | null>(null)
  const [deleted, setDeleted] = useState<readonly MediaMetadata[] | null>(null)
  /** Where a selection with Shift begins. */
  const anchorId = useRef<string | undefined>(undefined)
  const grid = useRef<HTMLDivElement>(null)
  /** After a dialog the keys must not reach the timeline, where Delete means its clips. */
  const returnFocus = (event: Event) => {
    event.preventDefault()
    const current = grid.current?.querySelector<HTMLElement>('[data-media-id][tabindex="0"]')
    ;(current ?? grid.current)?.focus()
  }
  const mediaIds = useMemo(() => new Set(media.map(({ id }) => id)), [media])
  const currentId = selectedIds.findLast((id) => mediaIds.has(id)) ?? media[0]?.id
  const labels = useMemo(
    () => new Map(organization.assets.map(({ assetId, label }) => [assetId, label])),
    [organization],
  )
  const selectedIdSet = new Set(selectedIds)
  const selected = media.filter(({ id }) => selectedIdSet.has(id))
  const targetsOf = (target: MediaMetadata) => (selected.includes(target) ? selected : [target])

  // The same while the selection changes, so that only the cards concerned are drawn anew.
  const select = useCallback(
    ({ id }: MediaMetadata, { shiftKey, ctrlKey, metaKey }: MouseEvent | KeyboardEvent) => {
      if (shiftKey && anchorId.current !== undefined) {
        const ids = media.map((entry) => entry.id)
        const [from, to] = [ids.indexOf(anchorId.current), ids.indexOf(id)].sort((a, b) => a - b)
        return selectMedia(ids.slice(from, to! + 1))
      }
      anchorId.current = id
      const { selectedMediaIds } = MediaLibraryStore.getState()
      const others = selectedMediaIds.filter((other) => other !== id)
      if (!ctrlKey && !metaKey) selectMedia([id])
      else selectMedia(others.length < selectedMediaIds.length ? others : [...others, id])
    },
    [media],
  )
  const openMenu = useCallback((target: MediaMetadata, event: MouseEvent) => {
    event.preventDefault()
    if (!MediaLibraryStore.getState().selectedMediaIds.includes(target.id)) selectMedia([target.id])
    setMenu({ at: { x: event.clientX, y: event.clientY }, media: target })
  }, [])
  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    const focusedId = (event.target as HTMLElement).dataset.mediaId
    const chosen = selected.length > 0 ? selected : media.filter(({ id }) => id === focusedId)
    const next = neighbourOf(event)
    if (next) {
      event.preventDefault()
      next.focus()
      select(MediaLibraryStore.getState().mediaById[next.dataset.mediaId!]!, event)
    } else if (event.key.toLowerCase() === 'a' && (event.ctrlKey || event.metaKey)) {
      event.preventDefault()
      selectMedia(media.map(({ id }) => id))
    } else if (event.key === 'Enter' && chosen.length > 0) {
      void placeAtPlayhead(chosen)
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
        onPointerDown={(event) => {
          const isOnCard = (event.target as HTMLElement).closest('[data-media-id]')
          if (event.button === 0 && !isOnCard) startMediaMarquee(event, selectMedia)
        }}
      >
        {media.map((entry) => (
          <Fragment key={entry.id}>
            {entry.id === awaited?.newestBefore &&
              Array.from({ length: awaited.total - awaited.done }, (_, at) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: one is like the other.
                <div key={at} className="quobrix-media-card" aria-hidden="true" />
              ))}
            <MediaCard
              media={entry}
              name={labels.get(entry.id) ?? entry.fileName}
              isSelected={selectedIdSet.has(entry.id)}
              isCurrent={entry.id === currentId}
              onSelect={select}
              onOpenMenu={openMenu}
            />
          </Fragment>
        ))}
        <MediaMarquee />
      </div>
      <ContextMenu at={menu?.at ?? null} onClose={() => setMenu(null)}>
        {menu && (
          <CardMenu
            media={menu.media}
            targets={targetsOf(menu.media)}
            onShowInfo={() => setInfo(menu.media)}
            onOrganize={() => setOrganized(targetsOf(menu.media))}
            onDelete={() => setDeleted(targetsOf(menu.media))}
            returnFocus={returnFocus}
          />
        )}
      </ContextMenu>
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

/** The card that an arrow key leads to, by the columns as they are now. */
function neighbourOf({ key, currentTarget, target }: KeyboardEvent<HTMLElement>): HTMLElement | undefined {
  const cards = [...currentTarget.querySelectorAll<HTMLElement>('[data-media-id]')]
  const at = cards.indexOf(target as HTMLElement)
  const columns = cards.filter(({ offsetTop }) => offsetTop === cards[0]?.offsetTop).length
  const steps: Record<string, number> = {
    ArrowLeft: -1,
    ArrowRight: 1,
    ArrowUp: -columns,
    ArrowDown: columns,
  }
  return at >= 0 && key in steps ? cards[at + steps[key]!] : undefined
}
