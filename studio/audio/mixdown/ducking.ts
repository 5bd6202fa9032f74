import { itemEnd } from '@/document/core/item-rules'
import { timelineFrameOfSource } from '@/document/core/source-window'
import type { TimelineItem } from '@/document/records'
import type { DuckingSpan } from '../records'

const DEFAULT_ATTACK_SECONDS = 0.08
const DEFAULT_RELEASE_SECONDS = 0.25

/** What a clip does to the others; null unless it sounds and lowers them. */
export function duckingSpansFor(
  item: TimelineItem,
  trackId: string,
  fps: number,
  placement = { startFrame: item.from, endFrame: itemEnd(item) },
): DuckingSpan | null {
  const ducking = item.audioDucking
  if (!ducking || !(ducking.duckOthersDb < 0)) return null
  if (item.type !== 'audio' && (item.type !== 'video' || item.embeddedAudioMuted)) return null
  const shift = placement.startFrame - item.from
  return {
    itemId: item.id,
    trackId,
    ...placement,
    duckDb: ducking.duckOthersDb,
    attackFrames: (ducking.attackSec ?? DEFAULT_ATTACK_SECONDS) * fps,
    releaseFrames: (ducking.releaseSec ?? DEFAULT_RELEASE_SECONDS) * fps,
    ...(ducking.targetTrackIds && { targetTrackIds: ducking.targetTrackIds }),
    ...(ducking.voicedRanges && {
      spans: ducking.voicedRanges.map(({ start, end }) => {
        const frames = [start, end].map((seconds) => timelineFrameOfSource(item, seconds, fps) + shift)
        return [Math.min(...frames), Math.max(...frames)] as [number, number]
      }),
    }),
  }
}

/** How far one clip lowers the others at a timeline frame, in dB. The ramps begin where a range starts and ends. */
export function duckingDbAt(span: DuckingSpan, frame: number): number {
  const ranges = span.spans ?? [[span.startFrame, span.endFrame]]
  let depth = 0
  for (const [start, end] of ranges) {
    const from = Math.max(start, span.startFrame)
    const to = Math.min(end, span.endFrame)
    if (from >= to || frame <= from) continue
    const reached = Math.min(1, (Math.min(frame, to) - from) / span.attackFrames)
    const released = frame > to ? (frame - to) / span.releaseFrames : 0
    depth = Math.max(depth, reached - released)
  }
  return depth * span.duckDb
}
