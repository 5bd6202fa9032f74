/*
 * Brings clips to one loudness by measuring each one alone and working out the volume that closes
 * the gap to the target. The measuring is done while the plan is made, one clip after another, and
 * the commit only writes the volumes found then. A measured clip ends up either levelled or
 * skipped with a reason, and both lists feed the detail lines, the receipt and the returned data.
 * If no clip could be levelled, the plan also carries a no-op that repeats the reasons.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { counted } from '@quobrix/agent-core/wording/counted'
import { renderSequenceMix } from '@/audio/mixdown/sequence-mix'
import { runMusicWorkerRequest } from '@/audio/music/music'
import { toTenths } from '@/base/rounding'
import { updateItems } from '@/document/core/item-commands'
import { patchItem } from '@/document/core/item-patch'
import { itemEnd } from '@/document/core/item-rules'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { TimelineItem } from '@/document/records'
import { findKeyframeLane } from '@/editing/keys/lanes'
import { runAgentEdit } from '../core/edit-transaction'
import { refuseInvalid } from '../core/errors'
import { fact } from '../core/facts'
import { openReviewTimeline } from '../perception/open-view'
import type { HandlerContext, ToolPlan } from '../records'
import { audibleClips, clipName } from './edit-targets'
import { workingCanvas } from './families'

/**
 * Both numbers are rounded to tenths for telling and storing, while isCapped is decided from the
 * unrounded difference.
 */
interface Levelled {
  itemId: string
  measuredLufs: number
  /**
   * The whole volume the clip gets, not a change to its present one, because the clip is measured
   * with its volume at 0.
   */
  volumeDb: number
  /** It would need more than the volume can give. */
  isCapped: boolean
}

interface Skipped {
  itemId: string
  reason: string
}

const VOLUME_DB = { lowest: -60, highest: 12 }
/**
 * Counts the summed length of the clips, not the span they cover on the timeline, since each is
 * rendered separately.
 */
const MAX_SECONDS = 1800

/** Listens to each clip, then turns all of them to the same loudness. */
export async function normalizeAudio(
  { callId, args: { itemIds, targetLufs }, scope }: ToolCall<'normalize_audio'>,
  { signal, assertCurrent, onProgress }: HandlerContext,
): Promise<ToolPlan> {
  const clips = audibleClips(itemIds)
  const { fps } = workingCanvas(scope.compositionId)
  // Frames become seconds only after summing. At 30 fps, 54000 frames give exactly 1800 seconds
  // and pass; one frame more is refused.
  const seconds = clips.reduce((sum, clip) => sum + clip.durationInFrames, 0) / fps
  if (seconds > MAX_SECONDS) refuseInvalid('Measure at most 30 minutes of clips at a time.')

  const levelled: Levelled[] = []
  const skipped: Skipped[] = []
  for (const [index, clip] of clips.entries()) {
    onProgress(`Measuring ${index + 1}/${clips.length}`)
    const outcome = await levelClip(clip, targetLufs, signal)
    // Measuring waits, so the context is checked again after each clip, before its outcome is
    // kept.
    assertCurrent()
    // Only a Skipped has a reason, which is how the two outcomes are told apart.
    if ('reason' in outcome) skipped.push(outcome)
    else levelled.push(outcome)
  }
  const summary = `Set ${counted(levelled.length, 'clip')} to ${targetLufs} LUFS`
  const skippedLines = skipped.map(({ itemId, reason }) => `${clipName(itemId)} is left alone: ${reason}.`)
  const data = { targetLufs, levelled, skipped }
  // The receipt names just the capped and the skipped clips; the ones that reached the target are
  // covered by the opening sentence.
  const summarize = () =>
    [`${summary}.`, ...levelled.filter(({ isCapped }) => isCapped).map(describe), ...skippedLines].join(' ')
  return {
    summary,
    details: [
      ...levelled.map(describe),
      ...skippedLines,
      fact(
        'loudness',
        'Only the volume of these clips changes. Measured on this device; one Undo step, no uploads or paid work.',
        { lufs: targetLufs },
      ),
    ],
    ...(levelled.length === 0 && {
      noOp: { changed: false, summary: ['No clip was changed.', ...skippedLines].join(' '), data },
    }),
    commit: () =>
      runAgentEdit(
        callId,
        summary,
        () => {
          // All volumes go in with one call, inside one agent edit, so a single undo takes them
          // back together.
          updateItems(levelled.map(({ itemId, volumeDb }) => [itemId, { volume: volumeDb }]))
          return data
        },
        summarize,
      ),
  }
}

/**
 * The volume is the target minus the measured loudness, held to the allowed range. With a target
 * of -14, a clip at -20 gets 6 dB; one at -30 would need 16, gets 12 and is marked as capped.
 */
async function levelClip(
  clip: TimelineItem,
  targetLufs: number,
  signal: AbortSignal,
): Promise<Levelled | Skipped> {
  const itemId = clip.id
  // Tested before the render, so no time goes into measuring a clip whose volume comes from
  // keyframes and not from one value.
  if (findKeyframeLane(KeyframesStore.getState().getKeyframesForItem(itemId), 'volume')) {
    return { itemId, reason: 'its volume is keyed' }
  }
  const loudness = await clipLoudness(clip, signal)
  if (loudness === null) return { itemId, reason: 'it is silent' }
  const wanted = targetLufs - loudness
  const volumeDb = Math.min(VOLUME_DB.highest, Math.max(VOLUME_DB.lowest, wanted))
  return {
    itemId,
    measuredLufs: toTenths(loudness),
    volumeDb: toTenths(volumeDb),
    isCapped: wanted > VOLUME_DB.highest,
  }
}

/** Of the clip alone with its equaliser and effects, before its volume and fades; null in silence. */
async function clipLoudness(clip: TimelineItem, signal: AbortSignal): Promise<number | null> {
  const view = openReviewTimeline()
  // At 0 dB with no fades or ducking, the result does not depend on the volume the clip has now,
  // so normalizing twice to the same target asks for the same volume.
  const plain = { volume: 0, audioFadeIn: undefined, audioFadeOut: undefined, audioDucking: undefined }
  // A changed copy of the view, with the document left as it is. The clip is the only item, and
  // its track can neither mute it nor shift its level.
  const alone = {
    ...view,
    items: [patchItem(clip, plain)],
    transitions: [],
    tracks: view.tracks.map((track) => ({ ...track, muted: false, solo: false, visible: true, volume: 0 })),
  }
  // The clip keeps its place on the timeline in the copy, so the range is given in timeline
  // frames.
  const range = { fromFrame: clip.from, toFrame: itemEnd(clip) }
  const mix = await renderSequenceMix(alone, { ...range, loudness: null, signal })
  // Comes before the null test, so that a cancelled render which gave no mix is not reported as a
  // silent clip.
  signal.throwIfAborted()
  if (!mix) return null
  const { samples: channels, sampleRate } = mix
  const options = { silenceDb: -60, minSilenceSeconds: 10 }
  const request = { type: 'summarise', channels, sampleRate, options } as const
  const { loudnessLufs, rmsDb } = await runMusicWorkerRequest(request, signal)
  // A clip can be too short for LUFS.
  return loudnessLufs ?? rmsDb
}

function describe({ itemId, measuredLufs, volumeDb, isCapped }: Levelled): string {
  const limit = isCapped ? ', the most that a volume gives: it stays below the target' : ''
  return `${clipName(itemId)} measures ${measuredLufs} LUFS: volume ${volumeDb} dB${limit}.`
}
