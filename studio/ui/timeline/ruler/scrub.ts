import type { PointerEvent as ReactPointerEvent } from 'react'
import { PlaybackStore } from '@/document/core/playback-store'
import { startTimelineDrag } from '@/editing/interaction/drag-session'
import { startEdgeScroll } from '../viewport/edge-scroll'
import { playheadFrameAt } from '../viewport/timeline-view'

/** The playhead goes with the pointer; what was playing goes on from there. */
export function startScrub(press: ReactPointerEvent): void {
  if (press.button !== 0) return
  const { isPlaying, playbackRate, pause, setPreviewFrame } = PlaybackStore.getState()
  if (isPlaying) {
    PlaybackStore.setState({ playbackScrubResumeTransport: { playbackRate } })
    pause()
  }
  setPreviewFrame(null)
  const scrub = ({ clientX }: { clientX: number }) => {
    const frame = playheadFrameAt(clientX)
    if (frame !== PlaybackStore.getState().currentFrame) PlaybackStore.getState().setCurrentFrame(frame)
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
      if (!PlaybackStore.getState().playbackScrubResumeTransport) return
      PlaybackStore.setState({ playbackScrubResumeTransport: null })
      PlaybackStore.getState().play()
    },
  })
}
