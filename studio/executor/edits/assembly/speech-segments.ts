/*
 * Resolves the segments of an assembly into source ranges in seconds, and for speech finds the
 * exact frames that a span of transcript words covers. A speech segment passes through a
 * transcript window, a word span and checks on its clip and linked companion. Windows and leases
 * are shared by the segments of one call; once it succeeds the caller holds the leases and has to
 * call `dispose`. `speechAssemblyItems` works on clips that are already planned and gives them the
 * settings of the clips that the words came from.
 */
import type { AssemblySegment, RangeAssembly } from '@quobrix/agent-core/operations/placement'
import type { TranscriptEntry } from '@quobrix/agent-core/operations/transcripts'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { type ItemPatch, patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { linkedAudioItemFor, linkedGroupMembers } from '@/document/core/linked-clips'
import { timelineFramesToSourceFrames } from '@/document/core/source-window'
import type { TimelineItem } from '@/document/records'
import { followsItsClip } from '@/editing/clips/cuts'
import { checkCompanionSync } from '@/editing/clips/edit-checks'
import { isAnimated } from '@/editing/keys/is-animated'
import { findEditableClip } from '../../core/edit-transaction'
import { refuseInvalid, ToolCallError } from '../../core/errors'
import type { HandlerContext } from '../../records'
import { refuseFor } from '../refusals'
import { projectTranscript } from '../speech/transcript-projection'
import { type ClipTranscriptLease, openClipTranscript } from '../speech/transcript-source'
import { checkSpeechWindow, resolveWordSpan } from '../speech/word-spans'

type SpeechSegment = Extract<AssemblySegment, { type: 'speech' }>

/** The clips whose settings the new ones take over. */
interface SpeechClips {
  item: TimelineItem
  /** Its linked sound, or the picture of a sound. */
  companion?: TimelineItem
}

/** Whole words of a clip, in exact frames of their source. */
interface SpeechRange extends SpeechClips {
  /** Of the timeline. */
  durationFrames: number
  /** Frames of the source. */
  sourceStart: number
  sourceEnd: number
  sourceFps: number
  version: string
  text: string
}

/**
 * `speech` is set for speech segments only; a media segment hands its asset and range on
 * unchanged.
 */
export interface ResolvedSegment {
  assetId: string
  sourceRange: { startSeconds: number; endSeconds: number }
  speech?: SpeechRange
}

/** In the order of the arguments; its transcripts are held until `dispose`. */
interface ResolvedAssembly {
  segments: ResolvedSegment[]
  assertCurrent(): void
  /** Reads the transcripts again. */
  validate(): Promise<void>
  dispose(): void
}

interface SpeechWindow {
  lease: ClipTranscriptLease
  version: string
  entries: TranscriptEntry[]
}

/**
 * Applies to the sum over all windows of one call: two windows of 1000 seconds are refused
 * together, though either would pass alone. Segments that share a window count it once.
 */
const MAX_WINDOW_SECONDS = 1800

/** A window of a clip is read once, however many segments it feeds. */
export async function resolveAssemblySegments(
  { segments }: Pick<RangeAssembly, 'segments'>,
  { scope }: CapabilityCall,
  run: Pick<HandlerContext, 'signal' | 'assertCurrent'>,
): Promise<ResolvedAssembly> {
  const windows = new Map<string, SpeechWindow>()
  const leases: ClipTranscriptLease[] = []
  const assertCurrent = () => {
    run.assertCurrent()
    for (const lease of leases) lease.assertCurrent()
  }
  const dispose = () => {
    for (const lease of leases) lease.dispose()
  }
  const openWindow = async ({ itemId, sourceRange, transcriptVersion }: SpeechSegment) => {
    const lease = await openClipTranscript(scope, itemId, sourceRange, run.signal)
    // Recorded before the checks that can fail, so that the `catch` below releases this lease too.
    leases.push(lease)
    const seconds = leases.reduce((sum, { range }) => sum + range.end - range.start, 0)
    if (seconds > MAX_WINDOW_SECONDS) {
      refuseInvalid('Read at most 30 minutes of distinct speech windows for one assembly.')
    }
    const projection = await projectTranscript(lease, transcriptVersion)
    // Time has passed while the transcript was read, so the run and all leases so far are checked
    // again before the result is used.
    assertCurrent()
    return { lease, version: projection.version, entries: checkSpeechWindow(lease, projection) }
  }
  try {
    const resolved: ResolvedSegment[] = []
    for (const segment of segments) {
      if (segment.type === 'media') {
        resolved.push({ assetId: segment.assetId, sourceRange: segment.sourceRange })
        continue
      }
      // The transcript version is not part of the key. Two segments with the same clip and range
      // but different versions therefore meet in one window, and the one that does not match is
      // refused as stale.
      const key = JSON.stringify([segment.itemId, segment.sourceRange])
      const window = windows.get(key) ?? (await openWindow(segment))
      windows.set(key, window)
      if (segment.transcriptVersion !== window.version) {
        throw new ToolCallError(
          'stale',
          'Speech segments from the same window must use the same transcript version.',
        )
      }
      resolved.push(speechSegment(window, segment))
    }
    return {
      segments: resolved,
      assertCurrent,
      dispose,
      // Projects each window again with the version that its segments were resolved from, and
      // checks the run and the leases after each one.
      async validate() {
        for (const { lease, version } of windows.values()) {
          await projectTranscript(lease, version)
          assertCurrent()
        }
      },
    }
  } catch (error) {
    // A failed call returns no object to dispose of, so the leases opened so far are released
    // here.
    dispose()
    throw error
  }
}

/** The planned clips of a segment, with the settings of the clips that the words are taken from. */
export function speechAssemblyItems(
  planned: readonly TimelineItem[],
  { item: speechClip, companion }: SpeechClips,
): TimelineItem[] {
  return planned.map((item) => {
    if (item.type !== 'video' && item.type !== 'audio') {
      refuseInvalid('Speech assembly requires audio/video source items.')
    }
    // For words of a video clip with linked sound, a planned video copies the video and a planned
    // audio copies the sound. Without a companion, a planned audio copies what
    // `linkedAudioItemFor` derives from the speech clip, and a planned video has nothing to copy
    // but itself.
    const source = item.type === speechClip.type ? speechClip : companion
    const copied = source ?? (item.type === 'audio' ? linkedAudioItemFor(speechClip, item.trackId) : item)
    const { label, transform, captionAutoAttach } = copied as ItemPatch
    // The planned clip comes last in the spread, so its own fields win; label, transform and
    // caption setting are then put back from the copied clip. `linkedGroupId` is named again
    // because a planned clip without that key would otherwise keep the group of the copied one.
    return patchItem({ ...copied, ...item } as TimelineItem, {
      label,
      transform,
      captionAutoAttach,
      linkedGroupId: item.linkedGroupId,
      audioSrc: undefined,
      sourceRemainder: undefined,
      ownership: undefined,
      // A piece from the middle begins and ends with a cut.
      fadeIn: undefined,
      fadeOut: undefined,
      audioFadeIn: undefined,
      audioFadeOut: undefined,
    })
  })
}

function speechSegment({ lease, version, entries }: SpeechWindow, segment: SpeechSegment): ResolvedSegment {
  const { clip, sourceFps, speed, fps } = lease.clip
  const span = resolveWordSpan(lease, entries, segment)
  const clips = speechSourceClips(clip)
  // Both ends are measured from the start of the clip and rounded there, so two spans that meet on
  // a timeline frame also meet on a source frame. With a clip from frame 100, `sourceStart` 300
  // and a span from frame 130, an offset that converts to 30 gives source frame 330, or 11 seconds
  // at 30 fps.
  const sourceFrameAt = (frame: number) =>
    clip.sourceStart! + Math.round(timelineFramesToSourceFrames(frame - clip.from, speed, sourceFps, fps))
  const [sourceStart, sourceEnd] = [sourceFrameAt(span.fromFrame), sourceFrameAt(span.toFrame)]
  return {
    assetId: lease.media.id,
    sourceRange: { startSeconds: sourceStart / sourceFps, endSeconds: sourceEnd / sourceFps },
    speech: {
      ...clips,
      sourceStart,
      sourceEnd,
      sourceFps,
      version,
      text: span.text,
      durationFrames: span.toFrame - span.fromFrame,
    },
  }
}

/** Refuses clips whose treatment a copy of some words could not carry over. */
function speechSourceClips({ id }: TimelineItem): SpeechClips {
  const item = findEditableClip(id)
  checkTreatment(item)
  if (item.type === 'video' && item.audioSrc && item.audioSrc !== item.src) {
    refuseInvalid(
      'A speech clip with replacement audio needs manual assembly review; its soundtrack will not be discarded.',
    )
  }
  // Items that follow their clip are not companions, so they neither count towards the limit of
  // one nor get copied.
  const linked = linkedGroupMembers(ItemsStore.getState().items, id).filter(
    (member) => member.id !== id && !followsItsClip(member),
  )
  if (linked.length > 1) {
    refuseInvalid('A speech range with multiple linked companions needs manual assembly review.')
  }
  // Only the opposite kind counts: sound for a picture, picture for a sound. Any other single
  // linked clip leaves the speech clip without a companion.
  const companion = linked.find(({ type }) => type === (item.type === 'audio' ? 'video' : 'audio'))
  if (!companion) return { item }
  refuseFor(checkCompanionSync(item, companion))
  checkTreatment(companion)
  return { item, companion }
}

function checkTreatment(clip: TimelineItem): void {
  if (!isAnimated(clip)) return
  refuseInvalid(
    `${quoteOutside(clip.label)} is animated, which its words would not keep. Assemble them with a media segment of the same source range.`,
  )
}
