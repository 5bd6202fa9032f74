/*
 * Renders the header of one track with its name, switches, badges, level meter and resize handle.
 * Choosing, renaming and the menu are reported to the parent with the track's id, while the
 * switches write the track directly through the track commands. The name is either a button or a
 * field, as the parent decides by isRenaming. Resizing bypasses React during the drag:
 * startTrackResize styles the rows and writes the height once on release, after which the track
 * arrives here with its new height.
 */
import { type KeyboardEvent, type MouseEvent, memo, type PointerEvent, useCallback } from 'react'
import { startPointerDrag } from '@/base/pointer-drag'
import type { Track } from '@/document/records'
import { ChevronDownIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { LevelMeter } from '../meters/level-meter'
import { trackLevelAtPlayhead } from '../meters/track-levels'
import { RenameField } from '../rename-field'
import { addsToChoice, chooseTrack } from './chosen-tracks'
import {
  isTrackDisabled,
  resizeTrack,
  TRACK_HEIGHT,
  toggleTrackDisabled,
  updateTrack,
} from './track-commands'
import { TrackSwitches } from './track-switches'

interface TrackHeaderProps {
  track: Track
  isActive: boolean
  /** Leaves a gap to the picture tracks above. */
  isFirstAudio: boolean
  isRenaming: boolean
  onPress(event: PointerEvent<HTMLElement>, trackId: string): void
  onOpenMenu(event: MouseEvent<HTMLElement>, trackId: string): void
  /**
   * An id opens the name field of that track; null closes it.
   */
  onStartRenaming(trackId: string | null): void
}

interface ResizeHandleProps {
  onPress(event: PointerEvent<HTMLElement>): void
  onDoubleClick(event: MouseEvent<HTMLElement>): void
}

/** px. The badges stand below the name, beside which the switches leave no room. */
const LOWEST_WITH_BADGES = 44

/**
 * The callbacks take the id as an argument, so a parent can hand the same functions to many
 * headers. With stable props, memo then skips the headers whose track did not change.
 */
export const TrackHeader = memo(function TrackHeader(props: TrackHeaderProps) {
  const { track, isActive, isFirstAudio, isRenaming, onStartRenaming } = props
  const translate = useTranslate()
  const { id, name, kind, height, isGroup = false, isCollapsed = false, syncLock, locked, solo } = track
  const takeKey = (event: KeyboardEvent) => {
    // F2 is handled on the name button, so it works while that has the focus.
    if (event.key === 'F2') onStartRenaming(id)
  }
  return (
    <li
      className="quobrix-track-header"
      data-track-id={id}
      data-active={isActive}
      data-disabled={isTrackDisabled(track) || undefined}
      data-in-group={track.parentTrackId !== undefined || undefined}
      data-first-audio={isFirstAudio || undefined}
      style={{ height }}
      onPointerDown={(event) => props.onPress(event, id)}
      onContextMenu={(event) => props.onOpenMenu(event, id)}
    >
      {isGroup && (
        <button
          type="button"
          className="quobrix-track-chevron"
          aria-expanded={!isCollapsed}
          aria-label={name}
          onPointerDown={(event) => event.stopPropagation()}
          onClick={() => updateTrack(id, { isCollapsed: !isCollapsed })}
        >
          <ChevronDownIcon size={14} />
        </button>
      )}
      {isRenaming ? (
        <RenameField
          name={name}
          label={translate('timeline.trackMenu.name')}
          onRename={(next) => updateTrack(id, { name: next })}
          onEnd={() => onStartRenaming(null)}
        />
      ) : (
        <button
          type="button"
          className="quobrix-track-name"
          dir="auto"
          data-tooltip=""
          aria-pressed={isActive}
          onClick={(event) => addsToChoice(event) || chooseTrack(id, event)}
          onDoubleClick={() => onStartRenaming(id)}
          onKeyDown={takeKey}
        >
          {name}
        </button>
      )}
      <TrackSwitches
        trackName={name}
        isLocked={locked}
        isSyncLocked={syncLock || isGroup}
        isDisabled={isTrackDisabled(track)}
        isSolo={solo}
        isAudioOnly={kind === 'audio'}
        onToggleLock={() => updateTrack(id, { locked: !locked })}
        onToggleSyncLock={() => updateTrack(id, { syncLock: !syncLock })}
        onToggleDisabled={() => toggleTrackDisabled(track)}
        onToggleSolo={() => updateTrack(id, { solo: !solo })}
      />
      <TrackBadges track={track} />
      {!isGroup && <TrackMeter trackId={id} />}
      <TrackResizeHandle
        onPress={(event) => startTrackResize(event, track)}
        onDoubleClick={(event) => {
          // Keeps the double click from reaching handlers further up.
          event.stopPropagation()
          // Called without a height, which means the default one.
          resizeTrack(id)
        }}
      />
    </li>
  )
})

function TrackMeter({ trackId }: { trackId: string }) {
  const translate = useTranslate()
  // Keeps its identity until the id changes, so LevelMeter is not given a new reader on every
  // render.
  const readLevels = useCallback(() => trackLevelAtPlayhead(trackId), [trackId])
  return (
    <LevelMeter
      className="quobrix-track-meter"
      label={translate('timeline.trackHeader.level')}
      readLevels={readLevels}
    />
  )
}

function TrackBadges({ track }: { track: Track }) {
  const translate = useTranslate()
  // At 43 px the badges are left out, at 44 they show, provided that the track is a guide or shy.
  if (track.height < LOWEST_WITH_BADGES || !(track.guide || track.shy)) return null
  return (
    <span className="quobrix-track-badges">
      {track.guide && (
        <span data-kind="guide" data-tooltip={translate('timeline.trackHeader.guideHint')}>
          {translate('timeline.trackHeader.guideBadge')}
        </span>
      )}
      {track.shy && <span>{translate('timeline.trackHeader.shyBadge')}</span>}
    </span>
  )
}

/**
 * Out of the tab order, since it reacts to nothing but the pointer; a press resizes and a double
 * click resets.
 */
function TrackResizeHandle({ onPress, onDoubleClick }: ResizeHandleProps) {
  const translate = useTranslate()
  return (
    <button
      type="button"
      className="quobrix-track-resize"
      tabIndex={-1}
      aria-label={translate('timeline.trackRow.resizeTrackHeight')}
      onPointerDown={onPress}
      onDoubleClick={onDoubleClick}
    />
  )
}

/** Header and lane follow the pointer by their style; the height is written on release. */
function startTrackResize(press: PointerEvent<HTMLElement>, track: Track): void {
  if (press.button !== 0) return
  // The header listens for presses too and would otherwise take this one as a press on the track.
  press.stopPropagation()
  const rows = document.querySelectorAll<HTMLElement>(`[data-track-id="${track.id}"]`)
  let height = track.height
  // The height that the rows are left with. It stays the old one unless end runs, so a cancelled
  // drag puts the rows back. React would not do that: the height it rendered has not changed, so
  // it sees no style to write.
  let settled = track.height
  const showHeight = (px: number) => {
    for (const row of rows) row.style.height = `${px}px`
  }
  startPointerDrag(press, {
    move({ clientY }) {
      // Counted from the height at the press. From 64, a pull of 30 down gives 94, while 60 up
      // gives 4 and is raised to the minimum of 32.
      const wanted = Math.round(track.height + clientY - press.clientY)
      height = Math.max(TRACK_HEIGHT.min, Math.min(TRACK_HEIGHT.max, wanted))
      showHeight(height)
    },
    end() {
      // Has to be set here, because leave styles the rows once more and would otherwise show the
      // old height.
      settled = height
      resizeTrack(track.id, height)
    },
    leave: () => showHeight(settled),
  })
}
