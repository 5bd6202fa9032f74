/*
 * Lets the player preview the frame under the pointer as it moves over the tracks. Each move is
 * either dropped, kept for later while the preview is held, or scheduled for the next animation
 * frame, where it replaces the one before. The closure keeps the pending request, the delay and
 * the held hover; the shown frame itself lives in the playback store.
 */
import { measureTiming } from '@/base/logger'
import { isDragRunning } from '@/base/pointer-drag'
import { ItemsStore } from '@/document/core/items-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore, type SnapTarget } from '@/document/core/selection-store'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { razorPreviewFrame } from '@/editing/interaction/pointer-intents'
import { TranscriptionWorkStore } from '@/ui/panels/speech/transcription-work'
import { frameToPixels, pixelsToFrame } from './scale'
import { contentX } from './timeline-view'

const BUSY_TIMELINE_ITEMS = 80
const BUSY_DELAY_MS = 90

interface HeldHover {
  frame: number
  itemId?: string
}

export interface HoverPreview {
  /** With each move of the pointer over the tracks. */
  handleHoverPreview(event: PointerEvent): void
  /** Keeps what the player shows, as while a menu is open. Let go, the latest hover shows. */
  hold(isHeld: boolean): void
  /** The pointer has left the tracks. */
  clear(): void
}

/** The player shows the frame under the pointer. */
export function createHoverPreview(snapTargets: () => readonly SnapTarget[]): HoverPreview {
  let request = 0
  let delay: ReturnType<typeof setTimeout> | undefined
  let isHeld = false
  let held: HeldHover | null = null

  // Drops what is scheduled but leaves the shown frame, whereas clear also takes that away.
  const cancel = () => {
    cancelAnimationFrame(request)
    clearTimeout(delay)
    delay = undefined
  }
  const clear = () => {
    cancel()
    held = null
    if (PlaybackStore.getState().previewFrame !== null) PlaybackStore.getState().setPreviewFrame(null)
  }
  const show = ({ frame, itemId }: HeldHover) => {
    // Only the latest hover is drawn, however many moves arrive within one frame.
    cancel()
    const schedule = () => {
      request = requestAnimationFrame(() =>
        measureTiming('tl.raf.previewHover', () => PlaybackStore.getState().setPreviewFrame(frame, itemId)),
      )
    }
    // While nothing shows yet, each move starts the delay again, so on a busy timeline the first
    // preview waits until the pointer has rested for 90 ms. After that it follows without delay.
    const isFirst = PlaybackStore.getState().previewFrame === null
    // A sweep across a busy timeline must not draw every frame on its way.
    if (isFirst && ItemsStore.getState().items.length >= BUSY_TIMELINE_ITEMS) {
      delay = setTimeout(schedule, BUSY_DELAY_MS)
    } else schedule()
  }

  return {
    clear,
    hold(next) {
      isHeld = next
      // Without a move during the hold there is no hover to catch up on, and the shown frame
      // stays.
      if (!next && held) show(held)
      held = null
    },
    handleHoverPreview(event) {
      if (TimelineZoomStore.getState().isZoomInteracting) return cancel()
      const isTranscribing = TranscriptionWorkStore.getState().request !== null
      if (isTranscribing || PlaybackStore.getState().isPlaying) return clear()
      // While held, drags and pressed buttons are not looked at, as the hover is only noted.
      if (!isHeld && isPageDragging()) return clear()
      if (!isHeld && (event.buttons !== 0 || SelectionStore.getState().dragState)) return cancel()
      const hover = { frame: frameUnder(event, snapTargets), itemId: itemUnder(event) }
      if (isHeld) held = hover
      else show(hover)
    },
  }
}

function frameUnder(event: PointerEvent, snapTargets: () => readonly SnapTarget[]): number {
  const x = contentX(event.clientX)
  // With Shift, the razor previews the frame where it would split, snapped to a target; otherwise
  // it is the nearest frame.
  const isSnapped = event.shiftKey && SelectionStore.getState().activeTool === 'razor'
  const frame = isSnapped
    ? razorPreviewFrame({
        cursorX: x,
        currentFrame: PlaybackStore.getState().currentFrame,
        isPlaying: false,
        frameToPixels,
        pixelsToFrame,
        shiftHeld: true,
        snapTargets: snapTargets(),
      }).splitFrame
    : Math.round(pixelsToFrame(x))
  // The end is exclusive: on a timeline of 200 frames, 250 becomes 199. An empty one gives 0.
  return Math.max(0, Math.min(frame, activeTimelineEnd() - 1))
}

function itemUnder({ target }: PointerEvent): string | undefined {
  return target instanceof Element ? target.closest<HTMLElement>('[data-item-id]')?.dataset.itemId : undefined
}

/** A drag of the page, such as that of outside media or a panel's edge. */
function isPageDragging(): boolean {
  return isDragRunning() || document.body.classList.contains('timeline-external-media-drag')
}
