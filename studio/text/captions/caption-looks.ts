import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import { isSameData } from '@quobrix/agent-core/plain-data'
import { newId } from '@/base/ids'
import type {
  CaptionCue,
  CaptionItem,
  CaptionLookBinding,
  GraphicItem,
  TimelineItem,
} from '@/document/records'
import { coversMost, frameOfCueTime } from '@/document/values/cue-times'

/** Lines of one caption clip. */
export interface CaptionLines {
  captionId: string
  cueIds: readonly string[]
}

/** A graphic that draws lines of captions in their place. */
export type CaptionLook = GraphicItem & { captionLook: CaptionLookBinding }

export function isCaptionLook(item: TimelineItem): item is CaptionLook {
  return item.type === 'graphic' && item.captionLook !== undefined
}

/** It reads the words of the captions as they are at each frame. */
export function createCaptionLook(
  caption: CaptionItem,
  request: { scene: GraphicSceneReference; label?: string; trackId: string },
  captionLook: CaptionLookBinding,
): CaptionLook {
  const { scene, label, trackId } = request
  return {
    id: newId(),
    type: 'graphic',
    trackId,
    from: caption.from,
    durationInFrames: caption.durationInFrames,
    label: label || scene.name,
    scene,
    values: {},
    sourceWidth: scene.width,
    sourceHeight: scene.height,
    // The scene has the size of the canvas: in the box of the captions its words would shrink.
    ...(caption.transform && {
      transform: { ...caption.transform, width: scene.width, height: scene.height },
    }),
    sceneInputs: { words: { itemId: caption.id } },
    captionLook,
  } as CaptionLook
}

/** The frames of the timeline over which these lines of the captions show; null when none does. */
export function drawnSpan(
  caption: CaptionItem,
  isDrawn: (cue: CaptionCue) => boolean,
  fps: number,
): { from: number; durationInFrames: number } | null {
  const cues = caption.cues.filter(isDrawn)
  if (cues.length === 0) return null
  const start = frameOfCueTime(Math.min(...cues.map((cue) => cue.startSeconds)), fps)
  const end = frameOfCueTime(Math.max(...cues.map((cue) => cue.endSeconds)), fps)
  return { from: caption.from + start, durationInFrames: Math.max(1, end - start) }
}

/** What the other looks of the captions lose to the one that draws these lines now. */
export function releaseCuesFromOtherLooks(
  items: readonly TimelineItem[],
  lines: readonly CaptionLines[],
  keptLookId?: string,
): { changed: CaptionLook[]; emptied: CaptionLook[] } {
  const takenOf = new Map(lines.map(({ captionId, cueIds }) => [captionId, new Set(cueIds)]))
  const changed: CaptionLook[] = []
  const emptied: CaptionLook[] = []
  for (const look of items.filter(isCaptionLook)) {
    const { captionLook } = look
    const taken = takenOf.get(captionLook.captionId)
    if (look.id === keptLookId || !taken) continue
    const left = captionLook.cueIds.filter((id) => !taken.has(id))
    if (left.length === captionLook.cueIds.length) continue
    if (left.length === 0) emptied.push(look)
    else changed.push({ ...look, captionLook: { ...captionLook, cueIds: left } })
  }
  return { changed, emptied }
}

/** What became of the lines of captions. */
export interface RenewedLines {
  before: readonly CaptionCue[]
  after: readonly CaptionCue[]
  /** The captions that hold them now, where it is not those. */
  captionId?: string
}

/** The looks that change as they go on drawing what they drew of captions, also in lines that were divided or made anew. */
export function looksOfRenewedLines(
  items: readonly TimelineItem[],
  renewed: ReadonlyMap<string, RenewedLines>,
): CaptionLook[] {
  // Pieces of one source mostly share their lines.
  const known = new Map<readonly CaptionCue[], ReadonlyMap<string, string>>()
  return items.filter(isCaptionLook).flatMap((look) => {
    const lines = renewed.get(look.captionLook.captionId)
    if (!lines) return []
    const { before, after, captionId = look.captionLook.captionId } = lines
    const earlierIds = known.get(after) ?? earlierIdsOf(before, after)
    known.set(after, earlierIds)
    const drawn = new Set(look.captionLook.cueIds)
    const cueIds = after.flatMap(({ id }) => (drawn.has(earlierIds.get(id) ?? '') ? [id] : []))
    const captionLook = { ...look.captionLook, captionId, cueIds }
    if (isSameData(captionLook, look.captionLook)) return []
    const sceneInputs = { ...look.sceneInputs, words: { itemId: captionId } }
    return [{ ...look, captionLook, sceneInputs }]
  })
}

/** The line that each one was, or was a part of. */
function earlierIdsOf(
  before: readonly CaptionCue[],
  after: readonly CaptionCue[],
): ReadonlyMap<string, string> {
  const ids = new Set(before.map(({ id }) => id))
  return new Map(
    after.flatMap((cue) => {
      const earlier = ids.has(cue.id) ? cue : before.find((own) => coversMost(own, cue))
      return earlier ? [[cue.id, earlier.id] as const] : []
    }),
  )
}
