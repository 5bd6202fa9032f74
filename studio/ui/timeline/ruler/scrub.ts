/*
 * Starts a scrub from a press and moves the playhead through PlaybackStore until the drag is left.
 * A press, a move of the pointer and a scroll at the edge share one function, so each sets the
 * frame and its sound alike.
 */
import type { PointerEvent as ReactPointerEvent } from 'react'
import { PlaybackStore } from '@/document/core/playback-store'
import { startTimelineDrag } from '@/editing/interaction/drag-session'
import { startEdgeScroll } from '../viewport/edge-scroll'
import { playheadFrameAt } from '../viewport/timeline-view'
import { endScrubSound, hearFrame } from './scrub-sound'

/** The playhead goes with the pointer; what was playing goes on from there. */
export function startScrub(press: ReactPointerEvent): void {
  if (press.button !== 0) return
  const { isPlaying, playbackRate, pause } = PlaybackStore.getState()
  if (isPlaying) {
    // Remembers across the drag that playback was on, since pause clears isPlaying.
    PlaybackStore.setState({ playbackScrubResumeTransport: { playbackRate } })
    pause()
  }
  const scrub = ({ clientX }: { clientX: number }) => {
    const frame = playheadFrameAt(clientX)
    // Several pointer positions fall on one frame, which is set and heard once.
    if (frame === PlaybackStore.getState().previewFrame) return
    // A preview frame tells the player that it is scrubbed.
    PlaybackStore.setState({ currentFrame: frame, previewFrame: frame, previewItemId: null })
    hearFrame(frame)
  }
  const edges = startEdgeScroll(scrub)
  scrub(press)
  startTimelineDrag(press.pointerId, {
    move(event) {
      scrub(event)
      edges.follow(event)
    },
    end() {},
    leave() {
      edges.stop()
      endScrubSound()
      // The preview ends before playback goes on, so that the player shows the playhead again.
      PlaybackStore.getState().setPreviewFrame(null)
      if (!PlaybackStore.getState().playbackScrubResumeTransport) return
      PlaybackStore.setState({ playbackScrubResumeTransport: null })
      PlaybackStore.getState().play()
    },
  })
}
