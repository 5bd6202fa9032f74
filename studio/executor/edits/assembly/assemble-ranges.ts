/*
 * Turns an ordered list of source ranges and spoken words into one edit that lays them end to end.
 * The segments are resolved and their media opened first; then the whole edit is planned in
 * memory, each segment on the tracks that the one before it left behind. The stores are not
 * written until the plan's commit, which checks again that what was read still holds and applies
 * everything as a single agent edit. With cutOn, clips that are not speech are stretched or
 * shortened to end on marked frames of the music.
 */
import type { RangeAssembly } from '@quobrix/agent-core/operations/placement'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import { counted } from '@quobrix/agent-core/wording/counted'
import { outsideText, quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { firstOf, lookUp } from '@/base/known-entries'
import { lengthInFrames } from '@/base/seconds-to-frames'
import { patchItem } from '@/document/core/item-patch'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import type { TimelineItem, Track } from '@/document/records'
import type { PreparedSourceEdit } from '@/editing/clips/prepared-edits'
import { kindOfMimeType } from '@/storage/library/media-types'
import type { MediaMetadata } from '@/storage/records'
import { runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { fact } from '../../core/facts'
import { openAssetReadSet } from '../../media/asset-read-set'
import type { AssetReadSet, HandlerContext, ToolPlan } from '../../records'
import { workingCanvas } from '../families'
import { isBarLabel } from '../source/bar-markers'
import { applySourceEdit, impactLine, watchSourceEdit } from '../source/insert-media'
import { planMediaInsertion } from '../source/media-insertion'
import { checkPlacementImpact } from '../source/placement'
import { playableUrl } from '../source/playable-url'
import { changedSegments } from '../structure/changed-segments'
import { destinationDetails } from './destinations'
import { type ResolvedSegment, resolveAssemblySegments, speechAssemblyItems } from './speech-segments'

/** The media of the segments, at addresses where they play. */
type Sources = ReadonlyMap<string, { media: MediaMetadata; url: string }>

const MAX_NAME = 80

/** Makes clips of source ranges, one behind the other. */
export async function assembleRanges(call: CapabilityCall, context: HandlerContext): Promise<ToolPlan> {
  const { expectedRevision: _, ...request } = call.args as RangeAssembly
  const resolved = await resolveAssemblySegments(request, call, context)
  const { segments } = resolved
  // Stays undefined until the media are opened, so that dispose also works when a failure comes
  // earlier.
  let assets: AssetReadSet | undefined
  const dispose = () => {
    assets?.dispose()
    resolved.dispose()
  }
  try {
    const assetIds = segments.map(({ assetId }) => assetId)
    assets = openAssetReadSet(call.scope, assetIds, context.signal)
    const { assertCurrent } = assets
    // Keyed by media id, so segments from the same file share one entry.
    const sources: Sources = new Map(
      await Promise.all(
        assets.assets.map(async (media) => [media.id, { media, url: await playableUrl(media) }] as const),
      ),
    )
    // The editor may have changed while the addresses were awaited. From here to the return
    // nothing is awaited, so the plan rests on one state of the stores.
    resolved.assertCurrent()
    const canvas = workingCanvas(call.scope.compositionId)
    const edit = planAssembly(request, segments, sources, canvas)
    const { tracks } = ItemsStore.getState()
    const impact = checkPlacementImpact(edit)
    // Compared with the store's tracks, which planning has not touched, to tell new destinations
    // from existing ones in the details.
    const newTrackIds = new Set(tracksAddedBy(edit, tracks).map(({ id }) => id))
    const summary = `Assemble ${counted(segments.length, 'source range')} at frame ${edit.atFrame}`
    return {
      summary,
      details: [
        ...segments.map((segment) =>
          fact('file', describeSegment(segment, sources), {
            name: lookUp(sources, segment.assetId).media.fileName,
          }),
        ),
        ...destinationDetails(edit, newTrackIds, request.audio?.mode),
        impactLine(impact, `${MODE_SENTENCES[edit.mode]} `),
        'One Undo step. Source files and the clips that speech is taken from stay as they are; no uploads or paid work.',
      ],
      validate: resolved.validate,
      commit() {
        // Time passes between plan and commit, so both the segments and the media are checked once
        // more before the first write.
        resolved.assertCurrent()
        assertCurrent()
        return runAgentEdit(call.callId, summary, () => applyAssembly(edit), watchSourceEdit(edit, summary))
      },
      dispose,
    }
  } catch (error) {
    // When planning fails no plan reaches the caller, so what was opened has to be released here;
    // otherwise the plan hands dispose on.
    dispose()
    throw error
  }
}

const MODE_SENTENCES = {
  append: 'The new clips go behind the last one.',
  insert: 'Later clips move right to make room.',
  overwrite: 'The new clips replace what lies there.',
}

/** Each segment begins where the one before it ends, on the tracks of the first. */
function planAssembly(
  { segments: _, cutOn, ...placement }: Omit<RangeAssembly, 'expectedRevision'>,
  segments: readonly ResolvedSegment[],
  sources: Sources,
  canvas: ReturnType<typeof workingCanvas>,
): PreparedSourceEdit {
  let edit: PreparedSourceEdit | undefined
  let cuts: readonly number[] = []
  for (const segment of segments) {
    const { media, url } = lookUp(sources, segment.assetId)
    const { sourceRange } = segment
    const shownFrames = lengthInFrames(sourceRange.endSeconds - sourceRange.startSeconds, canvas.fps)
    // The first segment goes where the request says; the later ones continue behind what is
    // planned so far.
    const place = edit ? continuing(edit, placement.audio) : placement
    const isStill = kindOfMimeType(media.mimeType) === 'image'
    // A still has no sound, nor has a video without an audio codec when linked sound is asked for.
    // Such a segment drops the audio request for itself alone; the next one gets it again.
    const isSilent = isStill || (place.audio?.mode === 'linked' && !media.audioCodec)
    // A still gets a length in frames, everything else a range of its source. The tracks come from
    // the previous step, so a track that the first segment adds is already there for the second.
    const planned = planMediaInsertion(
      {
        ...place,
        ...(isStill ? { durationFrames: shownFrames } : { sourceRange }),
        ...(isSilent && { audio: undefined }),
      },
      media,
      { canvas, url, tracks: edit?.tracks ?? ItemsStore.getState().tracks },
    )
    // Taken in the first round, the one planned with the requested mode. The later rounds
    // overwrite, so they would not tell which tracks an insert moves.
    if (!edit && cutOn) cuts = musicCutFrames(cutOn, planned.rippleTrackIds ?? [])
    // Speech keeps the exact length of its words even when cutOn is given.
    const items =
      cutOn && !segment.speech
        ? planned.items.map((item) => endOnCut(item, media, cuts, canvas.fps))
        : segmentItems(planned.items, segment)
    // Mode and start frame stay those of the first segment, so an insert remains an insert
    // although its later segments are planned as overwrite.
    edit = edit
      ? { ...edit, items: [...edit.items, ...items], tracks: planned.tracks }
      : { ...planned, items }
    // Measured from the finished items, as a cut may have changed their length. A shot planned for
    // 0 to 30 that ends on a beat at 28 makes the next one start at 28.
    edit.durationFrames = Math.max(...edit.items.map(itemEnd)) - edit.atFrame
  }
  // Holds as long as there is at least one segment.
  return edit!
}

function continuing(
  { items, atFrame, durationFrames }: PreparedSourceEdit,
  audio: RangeAssembly['audio'],
): Pick<RangeAssembly, 'mode' | 'atFrame' | 'target' | 'audio'> {
  // Looks through all items so far, so a silent segment in between does not lose the sound track.
  // If none has had sound yet, the request's own audio target is passed on, and the first segment
  // with sound uses it.
  const sound = items.find(({ type }) => type === 'audio')
  return {
    mode: 'overwrite',
    atFrame: atFrame + durationFrames,
    target: { type: 'existing', trackId: firstOf(items).trackId },
    audio:
      audio?.mode === 'linked' && sound
        ? { mode: 'linked', target: { type: 'existing', trackId: sound.trackId } }
        : audio,
  }
}

function segmentItems(planned: readonly TimelineItem[], { speech }: ResolvedSegment): TimelineItem[] {
  if (!speech) return [...planned]
  const { sourceStart, sourceEnd, sourceFps, durationFrames: durationInFrames, item } = speech
  const { sourceDuration } = item
  // The timing worked out for the words replaces that of the planned clips, picture and sound
  // alike, so the two stay equally long.
  const timing = { sourceStart, sourceEnd, sourceFps, durationInFrames, sourceDuration }
  return speechAssemblyItems(
    planned.map((clip) => patchItem(clip, timing)),
    speech,
  )
}

function endOnCut(
  item: TimelineItem,
  { duration }: MediaMetadata,
  cuts: readonly number[],
  fps: number,
): TimelineItem {
  const { sourceStart = 0, sourceFps = fps } = item
  const isStill = item.type === 'image'
  // The frames left in the source from where the clip starts, rounded down so as not to run past
  // its end: a 10 s video entered at 9 s gives 30 at 30 frames a second. A still has no such
  // limit.
  const longest = isStill ? Infinity : Math.floor((duration - sourceStart / sourceFps) * fps)
  const durationInFrames = durationToNearestCut(item.from, item.durationInFrames, longest, cuts)
  if (isStill) return patchItem(item, { durationInFrames })
  // Converts the new length to frames of the source: 56 frames at 30 a second are 44.8 at 24, so
  // 45. At least one source frame is kept.
  const sourceEnd = sourceStart + Math.max(1, Math.round((durationInFrames * sourceFps) / fps))
  return patchItem(item, { durationInFrames, sourceEnd })
}

function applyAssembly(edit: PreparedSourceEdit) {
  // Taken before the edit is applied, because changedSegments needs the clips as they were.
  const { items } = ItemsStore.getState()
  const { insertedIds, removedIds } = applySourceEdit(edit)
  const { atFrame, durationFrames } = edit
  return { insertedIds, removedIds, segments: changedSegments(items), atFrame, durationFrames }
}

function tracksAddedBy(edit: PreparedSourceEdit, before: readonly Track[]): Track[] {
  const known = new Set(before.map(({ id }) => id))
  return edit.tracks.filter(({ id }) => !known.has(id))
}

function describeSegment({ assetId, sourceRange, speech }: ResolvedSegment, sources: Sources): string {
  const { startSeconds, endSeconds } = sourceRange
  const seconds = `${startSeconds.toFixed(2)}–${endSeconds.toFixed(2)} s`
  const name = outsideText(lookUp(sources, assetId).media.fileName, MAX_NAME)
  return speech ? `${quoteOutside(speech.text)} from ${name}, ${seconds}` : `${name}, ${seconds}`
}

/** The frames that fitted music has marked, and its end; music on tracks that the edit moves away does not count. */
function musicCutFrames(every: 'beats' | 'bars', movingTrackIds: readonly string[]): readonly number[] {
  const { itemById } = ItemsStore.getState()
  // Each matching marker also adds the end of its clip, so a beat at 14 in music that ends at 300
  // gives both 14 and 300. The repeated ends do no harm, since a single nearest frame is picked.
  // Music without a matching marker adds nothing, not even its end.
  const frames = MarkersStore.getState().markers.flatMap(({ frame, label, clipId = '' }) => {
    const clip = itemById.get(clipId)
    const isMusic = clip?.type === 'audio' && !movingTrackIds.includes(clip.trackId)
    return isMusic && (every === 'beats' || isBarLabel(label)) ? [frame, itemEnd(clip)] : []
  })
  if (frames.length > 0) return frames
  return refuseInvalid(
    `No ${every} of the music are marked where this assembly goes. Fit the music first (fit_music), on a track that does not move along.`,
  )
}

/** How long a clip is that ends on the marked frame nearest to its own end, and still has source for it. */
function durationToNearestCut(
  start: number,
  durationFrames: number,
  longestFrames: number,
  cuts: readonly number[],
): number {
  const end = start + durationFrames
  // A cut on the start itself would leave a clip of no length, so it does not count.
  const reachable = cuts.filter((cut) => cut > start && cut - start <= longestFrames)
  // Of two equally near cuts the earlier wins: for an end at 35, cuts at 28 and 42 are both 7
  // away, and 28 is taken.
  const nearest = reachable.toSorted((a, b) => Math.abs(a - end) - Math.abs(b - end) || a - b)[0]
  if (nearest !== undefined) return nearest - start
  return refuseInvalid(
    `The segment at frame ${start} reaches no marked frame of the music. Choose a source range with more behind it, or leave cutOn out.`,
  )
}
