/*
 * Draws the first and last frame of the selected compound clip in idle time and keeps them while
 * they are held. A change of selection leads to a new request, an idle task and one hold for each
 * frame; drawAhead fills in the picture later, and prerenderedPicture looks it up by composition
 * and frame. The shared map counts holders, so an entry goes when its last holder lets go.
 */
import { itemSourceFrameAt } from '@/animation/values/source-time'
import { scheduleIdleTask } from '@/base/background-work'
import { createLogger } from '@/base/logger'
import { ItemsStore } from '@/document/core/items-store'
import { resolveDrawnClip } from '@/document/core/linked-clips'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { CompositionItem } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { type CompoundRequest, compoundRequestOf, openCompoundRenderer } from './compound-frames'
import { PreviewCaptureStore } from './preview-capture-store'

interface Prerender {
  compositionId: string
  frame: number
  picture: OffscreenCanvas | null
  /**
   * Set to 1 before the drawing starts; at 0 the entry has left the map and an unfinished drawing
   * may stop.
   */
  holders: number
}

const IDLE_DELAY_MS = 250
const IDLE_TIMEOUT_MS = 2000

const log = createLogger('PreviewRenderer')
const prerenders = new Map<string, Prerender>()

/**
 * Null stands both for a frame that nobody holds and for one whose picture is not ready yet.
 */
export function prerenderedPicture(compositionId: string, frame: number): OffscreenCanvas | null {
  for (const prerender of prerenders.values()) {
    if (prerender.compositionId === compositionId && prerender.frame === frame) return prerender.picture
  }
  return null
}

/** While a compound clip is selected, the ends of what it plays are drawn ahead: it opens without a gap. */
export function prerenderSelectedCompound(): () => void {
  let release = () => {}
  let drawn: CompoundRequest | undefined
  const isEntered = () =>
    drawn !== undefined && CompositionNavigationStore.getState().activeCompositionId === drawn.compositionId
  const letGo = () => {
    // Before the idle task has run this cancels it, and afterwards it lets go of the frames held.
    // Resetting release keeps a hold from being given back twice.
    release()
    release = () => {}
    drawn = undefined
  }
  const follow = () => {
    const clip = selectedCompound()
    const request = clip && compoundRequestOf(clip)
    // Selection changes that lead to the same clip content keep the pictures. With no compound
    // selected before or after, both keys are undefined and nothing happens.
    if (request?.key === drawn?.key) return
    // Opening a clip ends its selection, and only then are its pictures shown.
    if (!request && isEntered()) return
    letGo()
    if (!request || !clip) return
    drawn = request
    const held: (() => void)[] = []
    const cancel = scheduleIdleTask(
      () => {
        // Checked when the task runs, not when it is scheduled, so playback that began in between
        // also keeps the work from starting.
        if (PlaybackStore.getState().isPlaying) return
        for (const frame of endFramesOf(clip, request.input)) held.push(holdPrerender(request, frame))
      },
      IDLE_DELAY_MS,
      IDLE_TIMEOUT_MS,
    )
    release = () => {
      cancel()
      for (const releaseFrame of held) releaseFrame()
    }
  }
  const unsubscribe = [
    SelectionStore.subscribe(follow),
    PreviewCaptureStore.subscribe(() => {
      // Once the composition is open, the next change in the capture store ends the need for the
      // pictures.
      if (isEntered()) letGo()
    }),
  ]
  // The subscriptions report only later changes, so a clip that is already selected is handled
  // here.
  follow()
  return () => {
    for (const end of unsubscribe) end()
    release()
  }
}

/** Draws a frame before it is needed, and keeps it until the answer is called. */
function holdPrerender(request: CompoundRequest, frame: number): () => void {
  // The key carries the content version, so an edited composition gets an entry of its own instead
  // of an outdated picture.
  const key = `${request.key}@${frame}`
  const known = prerenders.get(key)
  const prerender = known ?? { compositionId: request.compositionId, frame, picture: null, holders: 0 }
  prerender.holders++
  if (!known) {
    prerenders.set(key, prerender)
    void drawAhead(request, prerender)
  }
  return () => {
    // To be called once for each hold: a second call would take away the hold of someone else with
    // the same key.
    if (--prerender.holders === 0) prerenders.delete(key)
  }
}

async function drawAhead(request: CompoundRequest, prerender: Prerender): Promise<void> {
  const { frame } = prerender
  try {
    // The request also serves as the size, so the frame is drawn as large as the composition.
    const renderer = await openCompoundRenderer(request, request)
    try {
      await renderer.preload({ priorityFrame: frame })
      // The selection may have moved on during the loading, and then the costly drawing is spared.
      if (prerender.holders === 0) return
      await renderer.renderFrame(frame)
      prerender.picture = renderer.getCanvas()
    } finally {
      renderer.dispose()
    }
  } catch (error) {
    log.warn('A compound clip could not be drawn ahead', { compositionId: request.compositionId }, error)
  }
}

function selectedCompound(): CompositionItem | undefined {
  const { items, itemById } = ItemsStore.getState()
  const compounds = items.filter(({ type }) => type === 'composition')
  if (compounds.length === 0) return undefined
  for (const id of SelectionStore.getState().selectedItemIds) {
    const item = itemById.get(id)
    // A selected item need not be the compound itself: one that resolves to a compound clip counts
    // too. The first match in the order of selection wins.
    const clip = item && resolveDrawnClip(compounds, item)
    if (clip?.type === 'composition') return clip
  }
  return undefined
}

function endFramesOf(clip: CompositionItem, { fps, durationInFrames }: ExportComposition): number[] {
  const timelineFps = useTimelineStore.getState().fps
  // The end is exclusive: a clip from 100 with 50 frames has its last one at 149.
  const last = clip.from + Math.max(0, clip.durationInFrames - 1)
  const frames = [clip.from, last].map((frame) => {
    const inner = itemSourceFrameAt(clip, frame, timelineFps, fps)
    // Frames of the timeline become frames of the composition at its own rate, and rounding could
    // otherwise pass its end.
    return Math.max(0, Math.min(durationInFrames - 1, Math.round(inner)))
  })
  // A clip of one frame has the same frame at both ends, which is then drawn once.
  return [...new Set(frames)]
}
