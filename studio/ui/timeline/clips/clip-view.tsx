/*
 * Draws one clip of the timeline and connects its events to the press, hover, menu and tool code.
 * The item passes through two stages: first the running edit's preview is laid over it, then
 * values being tried, such as a fade or volume. Geometry and content use the first stage, fades
 * and tools the second, while the pointer handlers get the stored item. Hovering is kept here for
 * the tools and also reported to the row, except while a menu is open.
 */
import './clip-cursors.css'
import './clip-view.css'
import { yieldToBrowserEventLoop } from '@quobrix/agent-core/event-loop'
import { type KeyboardEvent, type MouseEvent, memo, type PointerEvent, useRef, useState } from 'react'
import { clampUnit } from '@/base/clamp'
import type { TextKey } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { SelectionStore } from '@/document/core/selection-store'
import { formatDurationText } from '@/document/values/timecode'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { type RemovalOverlay, useRemovalOverlayStore } from '@/text/speech/removal'
import { useTranslate } from '@/ui/kit/use-translate'
import { mediaFault } from '@/ui/panels/media/media-fault'
import { clipGeometryAttributes } from '../media-visuals/clip-geometry'
import type { TimelineClipProps } from '../records'
import { ClipContent } from './clip-content'
import { ClipFades } from './clip-fades'
import { ClipContextMenu, type ClipMenuRequest, requestClipMenu } from './clip-menu'
import { clickClip, hoverClip, openClip, pressClip } from './clip-press'
import { ClipTools } from './clip-tools'
import { EditOverlay } from './edit-overlay'
import { EditSessionStore } from './edit-session'
import { linkedSyncOffset, useDraggedSyncOffset } from './linked-sync'
import { usePreviewedClip } from './previewed-clip'
import { useTriedValues } from './tried-values'

export const TimelineClipView = memo(function TimelineClipView(props: TimelineClipProps) {
  const { item, fps, trackLocked, trackHidden, isCompactWidth, isDetailEligible, onHoverChange } = props
  const { id, type, mediaId } = item
  const translate = useTranslate()
  const isSelected = useStore(SelectionStore, (state) => state.selectedItemIdSet.has(id))
  // Picks out just what concerns this clip, so that a drag elsewhere does not render it again. A
  // clip that is being copied is not marked as lifted, because the original stays in place.
  const session = useStore(EditSessionStore, ({ edit, lifted }) => {
    if (lifted && !lifted.isCopy && lifted.itemIds.has(id)) return 'lifted'
    return edit?.targetIds.has(id) ? edit : null
  })
  const edit = session === 'lifted' ? null : session
  // An edit may have several targets, but the overlay and the edit mode belong to the clip that is
  // held.
  const ownEdit = edit?.itemId === id ? edit : null
  const fault = useStore(MediaLibraryStore, (state) => mediaFault(state, mediaId, type === 'audio'))
  const shown = usePreviewedClip(item, edit, fps)
  const tried = useTriedValues(shown)
  const draggedOffset = useDraggedSyncOffset(item, fps)
  // The offset from the props fits the stored item; once a preview differs from it, the offset has
  // to be worked out again.
  const restingOffset = shown === item ? props.linkedSyncOffset : linkedSyncOffset(item, fps)
  // Undefined means that no drag has a say. Null is an answer of its own, for a clip without a
  // linked partner to compare with, so a ?? here would wrongly bring back the resting offset.
  const syncOffset = draggedOffset === undefined ? restingOffset : draggedOffset
  const [isHovered, setIsHovered] = useState(false)
  const [menu, setMenu] = useState<ClipMenuRequest | null>(null)
  // A ref rather than state, as the pointer may leave before the next render and the hover handler
  // has to know at once.
  const hasMenu = useRef(false)

  const noteHover = (next: boolean) => {
    setIsHovered(next)
    // A crowded lane would paint the clip that is left, and its menu would go as the pointer reaches it.
    if (!hasMenu.current) onHoverChange(id, next)
  }
  const openMenu = async (event: MouseEvent<HTMLElement>) => {
    // Done before the lock is looked at, so that a locked clip does not open the browser's own
    // menu either.
    event.preventDefault()
    event.stopPropagation()
    if (trackLocked) return
    // Set before the wait below: the pointer may leave the clip meanwhile, and the row must not
    // hear of it.
    hasMenu.current = true
    // Made while the event is still being handled, since its currentTarget is gone after an await.
    const request = requestClipMenu(event, item)
    // What the new selection shows elsewhere and the menu would hold the page too long in one go.
    await yieldToBrowserEventLoop()
    setMenu(request)
  }
  // Makes up for the report held back while the menu was open: if the pointer has left the clip by
  // now, the row learns it here.
  const closeMenu = () => {
    hasMenu.current = false
    setMenu(null)
    onHoverChange(id, isHovered)
  }
  const takeKey = (event: KeyboardEvent<HTMLElement>) => {
    // Enter on a button inside the clip bubbles up to here and must not count for the clip. The
    // click made here carries no modifiers, so with a selecting tool it selects the clip alone.
    if (event.key === 'Enter' && event.target === event.currentTarget) event.currentTarget.click()
  }
  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: a place in time rather than in a table */}
      <div
        className="quobrix-clip"
        role="gridcell"
        aria-label={translate('timeline.clipName', {
          name: item.label,
          track: props.trackName,
          start: formatDurationText(item.from / fps),
          end: formatDurationText((item.from + item.durationInFrames) / fps),
        })}
        aria-selected={isSelected}
        tabIndex={0}
        data-timeline-item=""
        data-item-id={id}
        data-kind={type}
        data-selected={isSelected || undefined}
        data-locked={trackLocked || undefined}
        data-track-hidden={trackHidden || undefined}
        data-lifted={session === 'lifted' || undefined}
        data-edited={ownEdit?.mode}
        {...clipGeometryAttributes(shown, fps)}
        style={{ '--clip-from': shown.from, '--clip-frames': shown.durationInFrames } as object}
        onPointerEnter={() => noteHover(true)}
        onPointerLeave={() => noteHover(false)}
        onPointerMove={(event: PointerEvent<HTMLElement>) => hoverClip(event, item, trackLocked)}
        onPointerDown={(event: PointerEvent<HTMLElement>) => pressClip(event, item, trackLocked)}
        onClick={(event: MouseEvent<HTMLElement>) => clickClip(event, item, trackLocked)}
        onDoubleClick={(event: MouseEvent<HTMLElement>) => openClip(event, item)}
        onKeyDown={takeKey}
        onContextMenu={openMenu}
      >
        <div className="quobrix-clip-body">
          <ClipContent
            item={shown}
            clipWidthFrames={shown.durationInFrames}
            fps={fps}
            isLinked={syncOffset !== null}
            linkedSyncOffsetFrames={syncOffset}
            isDetailEligible={isDetailEligible}
          />
          <RemovalOverlays itemId={id} />
          {fault && <FaultMark text={fault} />}
        </div>
        <ClipFades item={tried} fps={fps} />
        {!trackLocked && (isHovered || tried !== shown) && (
          <ClipTools
            item={tried}
            fps={fps}
            isCompactWidth={isCompactWidth}
            isVolumeDragged={tried.volume !== shown.volume}
          />
        )}
        {ownEdit && <EditOverlay edit={ownEdit} item={item} shown={shown} />}
      </div>
      {menu && <ClipContextMenu request={menu} onClose={closeMenu} />}
    </>
  )
})

function FaultMark({ text }: { text: TextKey }) {
  const translate = useTranslate()
  return <span className="quobrix-clip-fault">{translate(text)}</span>
}

/** What a removal that is being looked over would take out of the clip. */
function RemovalOverlays({ itemId }: { itemId: string }) {
  // Looks up this clip's entry alone, so overlays on other clips cause no render here.
  const overlays = useStore(useRemovalOverlayStore, ({ overlaysByItemId }) => overlaysByItemId[itemId])
  if (!overlays) return null
  return (
    <span className="quobrix-removal-overlays">
      <svg viewBox="0 0 100 1" preserveAspectRatio="none" aria-hidden="true">
        <path
          className="quobrix-removal-ranges"
          d={overlays.flatMap(({ ranges }) => ranges.map(boxOf)).join('')}
        />
      </svg>
      <span className="quobrix-removal-chips">
        {overlays.map(({ id, label, tone, progress }) => {
          // Progress is a share of one: 0.426 is shown as 43 %. Without it the label stands by
          // itself.
          const text = progress === undefined ? label : `${label} ${Math.round(progress * 100)} %`
          return (
            <span key={id} className="quobrix-removal-chip" data-tone={tone} title={text}>
              {text}
            </span>
          )
        })}
      </span>
    </span>
  )
}

/** An hour of speech has hundreds: all are one shape. */
function boxOf({ startRatio, endRatio }: RemovalOverlay['ranges'][number]): string {
  // Ratios of 0.25 and 0.5 give M25 0H50V1H25Z, a box as high as the drawing. The drawing is 100
  // wide and stretched over the clip, so no width in pixels is needed.
  const [left, right] = [100 * clampUnit(startRatio), 100 * clampUnit(endRatio)]
  return `M${left} 0H${right}V1H${left}Z`
}
