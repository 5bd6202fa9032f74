/*
 * Gives the open timeline another shape and keys its clips to suit. `timelineFootage` picks the
 * clips worth reframing, `reshapedCanvas` works out the new size or refuses it, and
 * `reshapeTimeline` applies that size and the framing plans it is handed, then reports in text.
 * The functions read the stores when called, so the result depends on the tab that is open at that
 * moment.
 */
import { counted } from '@quobrix/agent-core/wording/counted'
import { resolveItemTransform } from '@/animation/values/item-transform'
import { updateProjectMetadata } from '@/document/compositions/canvas-and-controls'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { isTrackLocked } from '@/document/core/open-timeline'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { Canvas, TimelineItem } from '@/document/records'
import { resizeCanvasWithConstraints } from '@/editing/structure/canvas-resize'
import { refuseInvalid } from '../core/errors'
import type { ReframedClips, ReframedShot } from '../core/ports'
import { keyReframing } from './framing-commands'

const MAX_LISTED = 10
/** Of the canvas: a picture that spans less of it is an insert or a logo, which the new layout keeps small. */
const FILLS_CANVAS = 0.9

/** Of the timeline that is open. */
export function openCanvas(): Canvas {
  const { width, height, fps } = getTimelineForComposition(
    CompositionNavigationStore.getState().activeCompositionId,
  )
  return { width, height, fps }
}

/** The canvas in another shape ("9:16"); its long side stays. */
export function reshapedCanvas(aspect: string): Canvas {
  const canvas = openCanvas()
  const [across, down] = aspect.split(':').map(Number)
  // A part that is missing or no number is falsy here. Shapes up to 10:1 either way pass, 11:1
  // does not.
  if (!across || !down || !(across > 0 && down > 0) || across / down > 10 || down / across > 10) {
    return refuseInvalid('Give the shape as two numbers, such as 9:16.')
  }
  const project = CurrentProjectStore.getState().currentProject?.metadata ?? canvas
  // Taken from the project, not the open tab, whose own size may differ.
  const longSide = Math.max(project.width, project.height)
  // Rounds to an even number. With a long side of 1920, 9:16 gives 1080×1920, and 21:9 gives
  // 1920×822, from 822.86.
  const side = (share: number) => 2 * Math.round((longSide * share) / Math.max(across, down) / 2)
  const reshaped = { ...canvas, width: side(across), height: side(down) }
  const isChanged = reshaped.width !== project.width || reshaped.height !== project.height
  // An id of null stands for Main. Another tab may be reframed once the project already has the
  // wanted size.
  if (isChanged && CompositionNavigationStore.getState().activeCompositionId !== null) {
    refuseInvalid(
      `Every tab plays on the project's ${project.width}×${project.height} frame: make it ${aspect} on Main first (quobrix reframe sequence --aspect ${aspect} --sequence main), then reframe this tab.`,
    )
  }
  return reshaped
}

/** The clips of the open timeline whose picture fills the canvas. */
export function timelineFootage(): TimelineItem[] {
  const canvas = openCanvas()
  return ItemsStore.getState().items.filter((item) => {
    if ((item.type !== 'video' && item.type !== 'image') || isTrackLocked(item.trackId)) return false
    // Judged at the clip's first frame; later keyframes don't count.
    const { width, height } = resolveItemTransform(item, { canvas, frame: item.from })
    // One side is enough: on a 1920×1080 canvas an upright picture of 608×1080 passes by its
    // height, as 1080 is more than 972.
    return width >= FILLS_CANVAS * canvas.width || height >= FILLS_CANVAS * canvas.height
  })
}

/** Answers the receipt's sentences. */
export function reshapeTimeline(aspect: string, { plans, shots, centred, barred }: ReframedClips): string {
  // Read before the update, since the resize needs the old size as well as the new.
  const before = openCanvas()
  const { width, height } = reshapedCanvas(aspect)
  if (updateProjectMetadata({ width, height })) resizeCanvasWithConstraints(before, { width, height })
  for (const { clipId, keys } of plans) keyReframing(clipId, keys)
  const { itemById } = ItemsStore.getState()
  // Centred clips come as bare ids, so each is turned into a shot over its whole length; an id
  // that is no longer in the store is passed over.
  const stretches = centred.flatMap((id) => {
    const clip = itemById.get(id)
    return clip
      ? [{ clipId: id, from: clip.from, to: clip.from + clip.durationInFrames, on: 'centre' as const }]
      : []
  })
  const bars = barred > 0 ? ` Left the bars of ${counted(barred, 'clip')} out of the picture.` : ''
  return `Made the timeline ${width}×${height} and reframed ${plans.length} clips.${describeShots([...shots, ...stretches])}${bars}`
}

/** What was not framed on a face; nothing when all was. */
export function describeShots(shots: readonly (ReframedShot & { clipId?: string })[] = []): string {
  const salient = shots.filter(({ on }) => on === 'salient').length
  const centred = shots.filter(({ on }) => on === 'centre')
  // `to` is the frame after the last, so a shot from 0 to 30 reads "frames 0–29".
  const listed = centred
    .slice(0, MAX_LISTED)
    .map(({ clipId, from, to }) => `${clipId ? `${clipId} ` : ''}frames ${from}–${to - 1}`)
  // With 13 centred shots, ten are listed and " and 3 more" follows.
  const more = centred.length > MAX_LISTED ? ` and ${centred.length - MAX_LISTED} more` : ''
  // Each sentence brings its own leading space, so the caller can append the result directly.
  return [
    salient > 0 ? ` ${counted(salient, 'shot')} with no face framed on what stands out.` : '',
    centred.length > 0 ? ` Centred, no face or subject found: ${listed.join(', ')}${more}.` : '',
  ].join('')
}
