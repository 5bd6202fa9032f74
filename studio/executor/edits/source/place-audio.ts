/*
 * Turns a request for several sounds into one prepared edit, which the returned plan applies when
 * it is committed. Each clip is checked for its file and type, resolved to a frame and a source
 * range, trimmed if the recording or the picture ends first, and then given a track with room.
 * SoundLanes holds the track list and the spans taken so far, so clips are planned one after
 * another and the list is read again after each choice. The asset read set stays open from
 * planning until dispose, or closes at once when planning fails.
 */
import type { AudioPlacement, MediaTrackTarget } from '@quobrix/agent-core/operations/placement'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import { counted } from '@quobrix/agent-core/wording/counted'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import { measureMediaHit } from '@/audio/analysis/heard-sound'
import { firstOf, lookUp } from '@/base/known-entries'
import { itemEnd } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import type { TimelineItem, Track } from '@/document/records'
import type { PreparedSourceEdit } from '@/editing/clips/prepared-edits'
import type { MediaMetadata } from '@/storage/records'
import { runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import { fact } from '../../core/facts'
import { openAssetReadSet } from '../../media/asset-read-set'
import { type ResolvedSound, resolveSoundPlacements } from '../../media/sound-placement'
import type { HandlerContext, ToolPlan } from '../../records'
import { workingCanvas } from '../families'
import { openMediaTracks } from '../structure/block-guards'
import { addNamedTrack } from '../track-operations'
import { applySourceEdit } from './insert-media'
import { planMediaInsertion } from './media-insertion'
import { pictureEndFrame } from './picture-end'
import { checkPlacementImpact, resolvePlacementTrack } from './placement'
import { playableUrl } from './playable-url'

type SourceRange = ResolvedSound['sourceRange']

interface PlannedSound {
  media: MediaMetadata
  range: SourceRange
  item: TimelineItem
  placed: ResolvedSound
}

/** A track that takes sounds, with the spans that are taken on it. */
interface Lane {
  trackId: string
  taken: Pick<TimelineItem, 'from' | 'durationInFrames'>[]
}

const MAX_NAME = 80
/** Seconds by which a sound may pass the picture's end and count as ending with it. */
const RANGE_SLACK = 1e-9
/** Seconds; a sound that is cut short would end with a click. */
const CUT_FADE_OUT = 0.1

/** Sounds at exact frames, on as many tracks as they need to lie beside one another. */
export async function placeAudio(
  { callId, args, scope }: CapabilityCall,
  { signal, assertCurrent }: HandlerContext,
): Promise<ToolPlan> {
  const placement = args as AudioPlacement
  const { target, clips } = placement
  // Opened outside the try, because the catch block and the returned plan both have to dispose of
  // it.
  const sources = openAssetReadSet(
    scope,
    clips.map(({ assetId }) => assetId),
    signal,
  )
  try {
    // Addresses are awaited here since planSounds is synchronous and can only look them up.
    const urls = new Map<string, string>()
    for (const media of sources.assets) urls.set(media.id, await playableUrl(media))
    const mediaById = new Map(sources.assets.map((media) => [media.id, media]))
    // Goes through the clips in the order of the request, so the number in a refusal is the
    // caller's own.
    for (const [index, { assetId }] of clips.entries()) checkSoundFile(lookUp(mediaById, assetId), index)
    const canvas = workingCanvas(scope.compositionId)
    const { resolved } = await resolveSoundPlacements(
      placement,
      sources.assets,
      canvas.fps,
      (mediaId, range) => measureMediaHit(mediaId, range, sources.signal),
    )
    // Measuring is asynchronous, so the call is checked again before the tracks are read and lanes
    // are chosen.
    assertCurrent()
    const { sounds, tracks, notes } = planSounds(resolved, target, {
      canvas,
      mediaOf: ({ assetId }) => lookUp(mediaById, assetId),
      urlOf: ({ id }) => lookUp(urls, id),
    })
    const edit = joinPlacements(sounds, tracks)
    checkPlacementImpact(edit)
    const summary = `Place ${counted(sounds.length, 'sound')}`
    return {
      summary,
      details: [
        ...sounds.map((sound) => fact('file', soundLine(sound), { name: sound.media.fileName })),
        ...notes,
        'No other clip moves or is cut. One Undo step; no uploads or paid work.',
      ],
      // Time can pass between plan and commit, so the sources are checked again before the edit is
      // applied. The receipt reuses the planned sounds and notes.
      commit() {
        sources.assertCurrent()
        return runAgentEdit(callId, summary, () => {
          return { ...applySourceEdit(edit), sounds: sounds.map(placementFacts), notes }
        })
      },
      dispose: sources.dispose,
    }
  } catch (error) {
    // On success the read set belongs to the plan, whose dispose closes it; without a plan nobody
    // else would.
    sources.dispose()
    throw error
  }
}

function checkSoundFile({ fileName, mimeType }: MediaMetadata, index: number): void {
  if (mimeType.startsWith('audio/')) return
  refuseInvalid(
    `Clip ${index + 1} (${outsideText(fileName)}) is not audio. place_audio places sounds; use insert_media for video and images.`,
  )
}

function planSounds(
  clips: readonly ResolvedSound[],
  target: MediaTrackTarget,
  sources: {
    canvas: ReturnType<typeof workingCanvas>
    mediaOf(clip: ResolvedSound): MediaMetadata
    urlOf(media: MediaMetadata): string
  },
): { sounds: PlannedSound[]; tracks: Track[]; notes: string[] } {
  const { canvas } = sources
  const lanes = new SoundLanes(target)
  const pictureEnd = pictureEndFrame(canvas)
  const notes: string[] = []
  // The original index is kept before sorting, because names in notes and refusals count clips as
  // the caller listed them. Clips at frames 90, 0 and 30 are planned as clip 2, clip 3, clip 1.
  // Clips at the same frame keep their order, as the sort is stable.
  const inOrder = clips.map((clip, index) => ({ clip, index }))
  inOrder.sort((a, b) => a.clip.atFrame - b.clip.atFrame)
  const sounds = inOrder.map(({ clip, index }): PlannedSound => {
    const { atFrame } = clip
    const media = sources.mediaOf(clip)
    const name = `Clip ${index + 1} (${outsideText(media.fileName)})`
    const fitted = fitSourceRange(clip.sourceRange, media.duration, atFrame, pictureEnd, canvas.fps)
    // One clip that starts at or after the picture's end refuses the whole call, not just that
    // clip.
    if (!fitted) {
      return refuseInvalid(
        `${name} starts at frame ${atFrame}, after the picture ends at frame ${pictureEnd}. Place it earlier, or make the video longer first. Nothing was placed.`,
      )
    }
    const { range, endsWith } = fitted
    if (endsWith === 'recording') {
      notes.push(`${name} ends at the recording’s end, ${media.duration.toFixed(2)} s.`)
    } else if (endsWith === 'picture') {
      notes.push(`${name} is trimmed so it ends with the picture at frame ${pictureEnd}.`)
    }
    // Reads lanes.tracks when it is called, so a track that take has just opened is already in the
    // list.
    const planOn = (trackId: string) =>
      planMediaInsertion(
        { mode: 'overwrite', atFrame, target: { type: 'existing', trackId }, sourceRange: range },
        media,
        { canvas, tracks: lanes.tracks, url: sources.urlOf(media) },
      ).items[0]!
    // A lane can be chosen only once the length in frames is known, and the length comes out of
    // planning. The clip is therefore planned on the first lane just for its length, then again on
    // the lane that has room.
    const { durationInFrames } = planOn(lanes.first)
    const item = planOn(lanes.take({ from: atFrame, durationInFrames }))
    const fields = soundFields(clip, endsWith !== undefined)
    return { media, range, placed: clip, item: { ...item, ...fields } as TimelineItem }
  })
  return { sounds, tracks: lanes.tracks, notes }
}

/** The range that can be heard, and what ends it early; nothing when the picture is over by then. */
function fitSourceRange(
  { startSeconds, endSeconds }: SourceRange,
  duration: number,
  atFrame: number,
  pictureEnd: number | undefined,
  fps: number,
): { range: SourceRange; endsWith?: 'recording' | 'picture' } | null {
  // Only a finite duration can shorten the range, and only if the range starts inside it. With a
  // recording of 10 s, 8–12 s becomes 8–10 s; a range that starts at 10 s or later keeps its end.
  const isPastRecording = Number.isFinite(duration) && endSeconds > duration && startSeconds < duration
  const end = isPastRecording ? duration : endSeconds
  if (pictureEnd !== undefined) {
    if (atFrame >= pictureEnd) return null
    // The picture has the last word, even if the recording has already cut the range. With the
    // picture's end at frame 300, a start at 240 and 30 fps, 2 s are left: a range of 1–5 s
    // becomes 1–3 s.
    const left = (pictureEnd - atFrame) / fps
    if (end - startSeconds > left + RANGE_SLACK) {
      return { range: { startSeconds, endSeconds: startSeconds + left }, endsWith: 'picture' }
    }
  }
  return { range: { startSeconds, endSeconds: end }, ...(isPastRecording && { endsWith: 'recording' }) }
}

/**
 * Builds only the fields that have a value, and the caller lays them over the planned item. A
 * volume of 0 dB is kept, while a fade of 0 is left out.
 */
function soundFields(sound: ResolvedSound, isCut: boolean): object {
  const { volumeDb, role, alignedTo, fadeIn, fadeOut = 0 } = sound
  // A cut raises a short fade but never shortens a longer one: 0.05 becomes 0.1, and 0.5 stays
  // 0.5.
  const closing = isCut ? Math.max(fadeOut, CUT_FADE_OUT) : fadeOut
  return {
    ...(volumeDb !== undefined && { volume: volumeDb }),
    ...(role && { soundRole: role }),
    ...(alignedTo && { alignedTo }),
    ...(fadeIn && { audioFadeIn: fadeIn }),
    ...(closing > 0 && { audioFadeOut: closing }),
  }
}

/**
 * Each optional part brings its own leading punctuation, so a missing one leaves no gap. 0 dB is
 * still written, because only an undefined volume is skipped.
 */
function soundLine({ media, range, item, placed }: PlannedSound): string {
  const { startSeconds, endSeconds } = range
  const { role, volumeDb, align, hitFrame, note } = placed
  return [
    `Frame ${item.from}: ${outsideText(media.fileName, MAX_NAME)}`,
    role ? ` (${role})` : '',
    `, source ${startSeconds.toFixed(2)}–${endSeconds.toFixed(2)} s`,
    volumeDb === undefined ? '' : `, ${volumeDb} dB`,
    hitFrame === undefined ? '' : `; ${align} on frame ${hitFrame}`,
    note ? `: ${note}` : '',
    '.',
  ].join('')
}

/** What the receipt tells of a sound. */
function placementFacts({ item, placed }: PlannedSound) {
  const { hitFrame, residualMs, volumeDb, role, note } = placed
  return { itemId: item.id, atFrame: item.from, hitFrame, residualMs, volumeDb, role, note }
}

/** Their lanes are free at these spans, so they go in together. */
function joinPlacements(sounds: readonly PlannedSound[], tracks: Track[]): PreparedSourceEdit {
  const items = sounds.map(({ item }) => item)
  // Needs at least one sound, as the minimum of nothing is Infinity. Sounds at 30–60 and 100–160
  // give atFrame 30 and durationFrames 130, with the gap included.
  const atFrame = Math.min(...items.map(({ from }) => from))
  return { mode: 'append', items, tracks, atFrame, durationFrames: Math.max(...items.map(itemEnd)) - atFrame }
}

/** Sounds never overlap on one track: where the first has no room, a further one is opened or found. */
class SoundLanes {
  /**
   * Replaced, not extended in place, when a lane opens a new track; a reference taken earlier
   * lacks that track.
   */
  tracks: Track[]
  /**
   * The target comes first and further lanes follow in the order of opening; take prefers the
   * earliest with room.
   */
  private readonly lanes: Lane[] = []

  constructor(target: MediaTrackTarget) {
    const { tracks, itemsByTrackId } = ItemsStore.getState()
    this.tracks = tracks
    if (target.type === 'new') {
      this.open(target.name)
      return
    }
    const { trackId } = resolvePlacementTrack(target, 'audio', tracks)
    // Clips already on the track count as taken. The array is copied, because take pushes spans
    // onto it and must not change the store's own.
    this.lanes.push({ trackId, taken: [...(itemsByTrackId.get(trackId) ?? [])] })
  }

  get first(): string {
    return firstOf(this.lanes).trackId
  }

  /** Answers the track that is free at the span, which is taken from now on. */
  take(span: Lane['taken'][number]): string {
    // Spans that only touch don't collide: after a sound at 0–30, another may start at frame 30.
    const isFree = ({ taken }: Lane) =>
      taken.every((other) => itemEnd(other) <= span.from || other.from >= itemEnd(span))
    const lane = this.lanes.find(isFree) ?? this.open(this.nextName())
    lane.taken.push(span)
    return lane.trackId
  }

  /**
   * Counts lanes, not tracks: if the first is called Music, the second lane is Music 2 and the
   * third Music 3.
   */
  private nextName(): string {
    const name = this.tracks.find(({ id }) => id === this.first)!.name
    return `${name} ${this.lanes.length + 1}`
  }

  /** An empty audio track of that name is used again. */
  private open(name: string | undefined): Lane {
    const { itemsByTrackId } = ItemsStore.getState()
    // The store knows nothing of the spans planned in this call, so a track that is already a lane
    // still looks empty there and has to be excluded by its ID.
    const known = [...openMediaTracks(this.tracks).values()].find(
      (track) =>
        track.name === name &&
        track.kind === 'audio' &&
        !itemsByTrackId.get(track.id)?.length &&
        !this.lanes.some(({ trackId }) => trackId === track.id),
    )
    const { tracks, trackId } = known
      ? { tracks: this.tracks, trackId: known.id }
      : addNamedTrack(this.tracks, 'audio', name)
    this.tracks = tracks
    const lane: Lane = { trackId, taken: [] }
    this.lanes.push(lane)
    return lane
  }
}
