import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { itemEnd } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import { followsItsClip, runsAcross } from '@/editing/clips/cuts'
import type { PreparedSourceEdit } from '@/editing/clips/prepared-edits'
import { refuseInvalid } from '../../core/errors'
import { checkPartialCut, type KeptSpan } from '../structure/kept-spans'

const MAX_NAME = 100

/** What becomes of the clips that are there already. */
export function destinationSpans(
  edit: PreparedSourceEdit,
  items: readonly TimelineItem[],
  fps: number,
): KeptSpan[] {
  const { mode, rippleTrackIds = [] } = edit
  const trackIds = new Set([
    ...edit.items.map(({ trackId }) => trackId),
    ...(mode === 'insert' ? rippleTrackIds : []),
  ])
  return items.flatMap((item) => {
    if (followsItsClip(item)) return []
    const spans = trackIds.has(item.trackId) ? spansBeside(edit, item) : [wholeSpan(item)]
    checkPartialCut(item, spans, fps)
    if (spans.some(({ split }) => split) && (item.fadeIn || item.fadeOut)) {
      refuseInvalid(
        'A partial destination cut would repeat a video fade. Choose clip boundaries or use the manual editor.',
      )
    }
    return spans
  })
}

/** For the person who approves: where the clips go, and what becomes of their sound. */
export function destinationDetails(
  { items, tracks }: Pick<PreparedSourceEdit, 'items' | 'tracks'>,
  newTrackIds: ReadonlySet<string>,
  audioMode: 'none' | 'linked' | undefined,
): string[] {
  const used = new Set(items.map(({ trackId }) => trackId))
  return [
    ...tracks
      .filter(({ id }) => used.has(id))
      .map(
        ({ id, name }) =>
          `Destination ${outsideText(name, MAX_NAME)} (${id})${newTrackIds.has(id) ? ' (new)' : ''}.`,
      ),
    audioMode === undefined ? 'No separate audio companion track is requested.' : AUDIO_SENTENCES[audioMode],
  ]
}

const AUDIO_SENTENCES = {
  none: 'Video embedded audio is explicitly muted; no audio companion is added.',
  linked: 'Each video range has a synchronized linked audio companion on the named audio track.',
}

function spansBeside(
  { mode, atFrame, durationFrames }: PreparedSourceEdit,
  original: TimelineItem,
): KeptSpan[] {
  const [start, end] = [original.from, itemEnd(original)]
  if (mode === 'append' || end <= atFrame) return [wholeSpan(original)]
  if (mode === 'insert') {
    if (!runsAcross(original, atFrame)) return [wholeSpan(original, durationFrames)]
    return [
      { original, fromFrame: start, toFrame: atFrame, atFrame: start, split: true },
      { original, fromFrame: atFrame, toFrame: end, atFrame: atFrame + durationFrames, split: true },
    ]
  }
  const until = atFrame + durationFrames
  if (start >= until) return [wholeSpan(original)]
  return [
    { original, fromFrame: start, toFrame: atFrame, atFrame: start, split: true },
    { original, fromFrame: until, toFrame: end, atFrame: until, split: true },
  ].filter(({ fromFrame, toFrame }) => toFrame > fromFrame)
}

function wholeSpan(original: TimelineItem, shift = 0): KeptSpan {
  const { from } = original
  return { original, fromFrame: from, toFrame: itemEnd(original), atFrame: from + shift, split: false }
}
