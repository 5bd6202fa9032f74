/*
 * Keeps a playback clock and the playhead in the store in step, in both directions. While playing,
 * the clock's frame changes are written to the store; seeks, rate changes, play and pause go from
 * the store to the clock. Changes to items or timeline settings refresh its frame rate and length.
 * The caller must dispose of the result to end the subscriptions and the clock.
 */
import { ItemsStore } from '@/document/core/items-store'
import { activeTimelineEnd } from '@/document/core/open-timeline'
import { PlaybackStore } from '@/document/core/playback-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { interactionModeOf, playerSeekFrame } from './interaction'
import { createPlaybackClock, type PlaybackClock } from './playback-clock'

/** Moves the playhead of the open timeline while it plays. */
export function startTimelineClock(): { clock: PlaybackClock; dispose(): void } {
  const { currentFrame, playbackRate } = PlaybackStore.getState()
  const { fps } = useTimelineStore.getState()
  const clock = createPlaybackClock({
    fps,
    durationInFrames: activeTimelineEnd(),
    initialFrame: currentFrame,
  })
  clock.playbackRate = playbackRate
  // The playhead frame last exchanged with the clock. playerSeekFrame gets it beside the clock's
  // own frame when deciding whether to seek.
  let syncedFrame = currentFrame

  const followTimeline = () => {
    const { fps } = useTimelineStore.getState()
    if (clock.fps !== fps) clock.fps = fps
    clock.durationInFrames = activeTimelineEnd()
  }
  const movePlayhead = () => {
    const playhead = PlaybackStore.getState()
    // Outside playing, a frame change of the clock must not overwrite the playhead.
    if (interactionModeOf(playhead) !== 'playing') return
    // Noted before the store is written, so that followPlayhead, set off by that write, already
    // finds the new frame.
    syncedFrame = clock.currentFrame
    playhead.setCurrentFrame(clock.currentFrame)
  }
  clock.addEventListener('framechange', movePlayhead)
  clock.addEventListener('ended', () => PlaybackStore.getState().pause())

  const followPlayhead = () => {
    const playhead = PlaybackStore.getState()
    if (clock.playbackRate !== playhead.playbackRate) clock.playbackRate = playhead.playbackRate
    // Must come before syncedFrame is overwritten, as it needs the earlier value.
    const seekFrame = playerSeekFrame(playhead, { syncedFrame, playerFrame: clock.currentFrame })
    syncedFrame = playhead.currentFrame
    if (seekFrame !== null) clock.seekToFrame(seekFrame)
    // Once both agree nothing more is done, which also ends the round when a store change made
    // here calls this function again.
    if (playhead.isPlaying === clock.isPlaying) return
    if (!playhead.isPlaying) clock.pause()
    else if (playhead.previewFrame !== null) {
      // The pointer still rests on the timeline; what it shows would hide the playing.
      playhead.setPreviewFrame(null)
    } else {
      // Reached with no preview frame. If there was one, clearing it changes the store, and the
      // call which follows from that ends up here. The length is refreshed first, so the clock
      // plays to the current end.
      followTimeline()
      clock.play()
      // Playing from the end begins anew.
      movePlayhead()
    }
  }
  const subscriptions = [
    PlaybackStore.subscribe(followPlayhead),
    ItemsStore.subscribe(followTimeline),
    useTimelineStore.subscribe(followTimeline),
  ]
  // Called once by hand, since the store may already be playing before any change arrives.
  followPlayhead()
  return {
    clock,
    dispose() {
      // Subscriptions end first, so no store change reaches a disposed clock.
      for (const unsubscribe of subscriptions) unsubscribe()
      clock.dispose()
    },
  }
}

/** The clock for whoever plays its sound. */
export function soundClockOf(clock: PlaybackClock) {
  // Getters read the clock at each access, so the view never holds old values. Its currentFrame is
  // the clock's soundFrame, not the frame that moves the playhead.
  return {
    get fps() {
      return clock.fps
    },
    get isPlaying() {
      return clock.isPlaying
    },
    get playbackRate() {
      return clock.playbackRate
    },
    get currentFrame() {
      return clock.soundFrame
    },
    addEventListener: clock.addEventListener.bind(clock),
    removeEventListener: clock.removeEventListener.bind(clock),
  }
}
