import type { PointerEvent } from 'react'
import { startPointerDrag } from '@/base/pointer-drag'
import { ItemsStore } from '@/document/core/items-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import { EditModePreviewStore } from '@/editing/interaction/edit-previews'
import { useTimelineSnapping as timelineSnapping } from '@/editing/interaction/snapping'
import type { Refusal } from '@/editing/records'
import { tellRefusal } from '@/editing/refusals'
import { type SubtitledFilm, subtitledFilms, subtitlesOnFilm } from '@/text/captions/imported-subtitles'
import { startEdgeScroll } from '../viewport/edge-scroll'
import { pixelsToFrame } from '../viewport/scale'
import { contentX } from '../viewport/timeline-view'
import { hidePageCursor, showPageCursor } from './clip-cursor'
import { endEditSession } from './edit-session'
import { hideFloatingLabel } from './floating-label'
import { previewedClip, previewedPlace } from './previewed-clip'

const DRAG_THRESHOLD_PX = 4

interface EditDrag {
  /** For the whole page. */
  cursor?: string
  /** At most once an animation frame; the frames are those that the pointer has gone, with their fraction. */
  show(frames: number, event: { clientX: number; clientY: number }): void
  /** Once, on release. */
  commit(): void
  /** After the commit, and in its place when the drag is broken off. */
  leave?(): void
}

/** Drags an edge, a clip or its content along the timeline. Escape leaves everything as it was. */
export function startEditDrag(press: PointerEvent, { cursor, show, commit, leave }: EditDrag): void {
  const startX = contentX(press.clientX)
  const subtitled = subtitledFilms(ItemsStore.getState().items)
  const move = (event: globalThis.PointerEvent) => {
    show(pixelsToFrame(contentX(event.clientX) - startX), event)
    showSubtitles(subtitled)
  }
  const edges = startEdgeScroll(move)
  startPointerDrag(press, {
    threshold: DRAG_THRESHOLD_PX,
    // Not yet at the press: its click and double click are those of the clip.
    everyMove({ pointerId }) {
      if (cursor) showPageCursor(cursor, pointerId)
    },
    move(event) {
      move(event)
      edges.follow(event)
    },
    end: commit,
    leave() {
      edges.stop()
      hidePageCursor()
      hideFloatingLabel()
      SelectionStore.setState({ activeSnapTarget: null })
      endEditSession()
      leave?.()
    },
  })
}

/** Those that came with a film lie where its edit will leave them. */
function showSubtitles(subtitled: readonly SubtitledFilm[]): void {
  const left = subtitled.filter(isLeftBehind)
  if (left.length === 0) return
  const places = left.map((entry) => [entry.subtitles.id, subtitlesOnFilm(entry, previewedClip)] as const)
  const { linkedEdits = [] } = EditModePreviewStore.getState()
  EditModePreviewStore.setState({ linkedEdits: new Map([...linkedEdits, ...places]) })
}

/** Most only move along with their film. */
function isLeftBehind({ subtitles, film }: SubtitledFilm): boolean {
  const shown = previewedClip(film)
  const isWhole = shown.durationInFrames === film.durationInFrames && shown.sourceStart === film.sourceStart
  return !isWhole || previewedPlace(subtitles).from - subtitles.from !== shown.from - film.from
}

/** In place of a drag that cannot be: the person is told once they try. */
export function startRefusedDrag(press: PointerEvent, refusal: Refusal): void {
  let isTold = false
  startEditDrag(press, {
    show() {
      if (!isTold) tellRefusal(refusal)
      isTold = true
    },
    commit() {},
  })
}

/**
 * Where an edge lands that wants to go to a frame: at what it snaps to, held to what the edit allows. With a length the
 * other end of the clip snaps too.
 */
export function createSnap(
  excludedIds: Iterable<string>,
  length = 0,
): (frame: number, allow: (frame: number) => number) => { frame: number; isConstrained: boolean } {
  const { calculateSnap } = timelineSnapping({ start: 0, end: activeTimelineEnd() }, [...excludedIds])
  return (wanted, allow) => {
    const { snappedFrame, snapTarget = null } = calculateSnap(Math.round(wanted), length)
    const snapped = Math.round(snappedFrame)
    const frame = allow(snapped)
    const isConstrained = frame !== snapped
    SelectionStore.setState({ activeSnapTarget: isConstrained ? null : snapTarget })
    return { frame, isConstrained }
  }
}
