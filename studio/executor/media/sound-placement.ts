/*
 * Turns requests to place sounds into exact start frames, source stretches and gains. For each
 * clip the target frame is settled first, then the stretch is measured, and from the measurement
 * come the start that lands the hit on that frame and the gain that suits the role. Clips are
 * handled one after another and nothing is written here, so a refusal at any clip leaves no
 * earlier one placed. The caller gets plain arguments with final frames, along with the details
 * and notes behind them.
 */
import { SFX_KINDS } from '@quobrix/agent-core/catalogue/audio-effects'
import type { SoundRole } from '@quobrix/agent-core/fields'
import type { AudioPlacement } from '@quobrix/agent-core/operations/placement'
import { outsideText } from '@quobrix/agent-core/wording/outside-text'
import type { SoundMeasure, SourceStretch } from '@/audio/analysis/sound-hits'
import { librarySoundOf } from '@/audio/sfx/sound-library'
import { isAbortError } from '@/base/failures'
import { lookUp } from '@/base/known-entries'
import { secondsToFrames } from '@/base/seconds-to-frames'
import type { SoundAlignment } from '@/document/records'
import type { MediaMetadata } from '@/storage/records'
import { refuseInvalid } from '../core/errors'
import { openReviewTimeline } from '../perception/open-view'
import type { ReviewTimeline } from '../records'
import { findLayerLanding } from '../review/landings'
import { SOUND_ROLES } from './sound-roles'

type SoundRequest = AudioPlacement['clips'][number]
type SoundPart = 'onset' | 'peak' | 'start'

/** Null where a medium has no sound. */
type MeasureHit = (mediaId: string, range: SourceStretch) => Promise<SoundMeasure | null>

/** A sound whose hit falls on its frame, at the level of its role. */
export interface ResolvedSound {
  assetId: string
  /** The frame on which the clip starts. */
  atFrame: number
  sourceRange: SourceStretch
  /**
   * Left out when no gain was asked for and none is needed or can be worked out.
   */
  volumeDb?: number
  role?: SoundRole
  align: SoundPart
  /**
   * The frame asked for; set only when a hit was found and aligned, and then atFrame may be
   * earlier.
   */
  hitFrame?: number
  /** Milliseconds by which the hit falls after its frame's start. */
  residualMs?: number
  /**
   * The request's alignment together with the frame it came to, its offset included.
   */
  alignedTo?: SoundAlignment
  /** Seconds. */
  fadeIn?: number
  fadeOut?: number
  note?: string
}

/** Sounds whose file is cut to what is heard of it. */
const EFFECT_ROLES: ReadonlySet<SoundRole | undefined> = new Set(['ui', 'whoosh', 'impact', 'sfx'])
const SONG_ROLES: ReadonlySet<SoundRole | undefined> = new Set(['music', 'bed'])
const OPENING_FADE_IN = 0.5
const SONG_FADE_IN = 0.03
const SONG_FADE_OUT = 0.3
const CUT_FADE_OUT = 0.1
const LOWEST_DB = -60
const HIGHEST_DB = 12
/** So far over its range a level is flagged. */
const FLAGGED_DB = 6
/**
 * Seconds. A hit closer to the start than this would read as 0 ms in, so it gets no note.
 */
const LEAST_OFFSET = 0.0005

/**
 * These names are compared exactly with the provider stored on a medium. Changing one takes the
 * role away from sounds already attributed under it.
 */
export const MUSIC_PROVIDER = 'Quobrix music generator'
export const SOUND_MAKER_PROVIDER = 'Quobrix sound maker'
export const SOUND_LIBRARY_PROVIDER = 'Quobrix sound library'
const VOICEOVER_PROVIDER = 'Quobrix voiceover'

/** Finds the frame, the stretch and the level of every sound; the first that cannot be placed refuses the call. */
export async function resolveSoundPlacements(
  args: AudioPlacement,
  assets: readonly MediaMetadata[],
  fps: number,
  measureHit: MeasureHit,
): Promise<{ args: AudioPlacement; resolved: ResolvedSound[] }> {
  const view = openReviewTimeline()
  const resolved: ResolvedSound[] = []
  const assetById = new Map(assets.map((asset) => [asset.id, asset]))
  for (const [index, clip] of args.clips.entries()) {
    const media = lookUp(assetById, clip.assetId)
    // Before the measuring, so that an impossible frame is refused without reading any sound.
    const targetFrame = targetFrameOf(clip, index, view)
    const sourceRange = clip.sourceRange ?? { startSeconds: 0, endSeconds: media.duration }
    // Measured even when the clip simply starts on the frame, because the level and the refusal of
    // silence depend on it too.
    const measure = await measureClipRange(measureHit, sourceRange, index, media)
    const role = clip.role ?? soundRoleOf(media)
    // A range given by the caller is kept as it is. Only an effect without one shrinks to its
    // audible stretch: a tone heard from 0.3 to 1.55 s of a 2 s file keeps just that.
    const heard = (!clip.sourceRange && EFFECT_ROLES.has(role) && measure?.heard) || sourceRange
    // Hit times count from the start of the file, not of the range, so they still hold after the
    // range has shrunk.
    const placed = resolvePlacedSound({ ...clip, sourceRange: heard }, { role, measure, fps, targetFrame })
    const { alignTo } = clip
    resolved.push({
      ...placed,
      ...(alignTo && { alignedTo: { ...alignTo, frame: targetFrame } }),
      ...(heard.endSeconds < sourceRange.endSeconds && { fadeOut: CUT_FADE_OUT }),
    })
  }
  // Rebuilt with these fields only: the alignment and the hit are already worked into atFrame, and
  // passing them on could apply them twice.
  const clips = resolved.map(({ assetId, atFrame, sourceRange, volumeDb, role }) => {
    return { assetId, atFrame, sourceRange, volumeDb, role }
  })
  return { args: { ...args, clips }, resolved }
}

/**
 * An unreadable sound may still be placed, but a cancelled call has to stop, so aborts are thrown
 * on.
 */
function nullUnlessAborted(error: unknown): null {
  if (isAbortError(error)) throw error
  return null
}

/** What a medium that the studio made is for. */
function soundRoleOf({ attribution }: Pick<MediaMetadata, 'attribution'>): SoundRole | undefined {
  const { provider, sourceId } = attribution ?? {}
  switch (provider) {
    case SOUND_LIBRARY_PROVIDER:
      return librarySoundOf(sourceId)?.role
    case MUSIC_PROVIDER:
      return 'music'
    case SOUND_MAKER_PROVIDER: {
      // The kind is the second part of the id: "quobrix-sfx:riser:1" gives "riser". The check for
      // an own property keeps inherited names such as "constructor" from being looked up; whatever
      // is not a known kind counts as a plain effect.
      const kind = sourceId?.split(':')[1] ?? ''
      return Object.hasOwn(SFX_KINDS, kind) ? SFX_KINDS[kind as keyof typeof SFX_KINDS].role : 'sfx'
    }
    case VOICEOVER_PROVIDER:
      return 'voice'
    default:
      return undefined
  }
}

function resolvePlacedSound(
  clip: SoundRequest & { sourceRange: SourceStretch },
  {
    role,
    measure,
    fps,
    targetFrame,
  }: { role?: SoundRole; measure?: SoundMeasure; fps: number; targetFrame: number },
): ResolvedSound {
  const { assetId, sourceRange } = clip
  // The caller's choice comes first, then the habit of the role; a sound with neither starts on
  // the frame.
  const align: SoundPart = clip.hit ?? (role ? SOUND_ROLES[role].align : 'start')
  const hitSeconds =
    align === 'onset' ? measure?.onsetSeconds : align === 'peak' ? measure?.peakSeconds : undefined
  // Tested by type because 0 is a valid hit time, while null and undefined both mean there is
  // none.
  const hit =
    typeof hitSeconds === 'number' ? alignHit(sourceRange, hitSeconds, align, targetFrame, fps) : null
  // Without a role or a measurement there is no range to compare with, so the gain asked for
  // passes unchanged.
  const level = role && measure ? roleLevel(role, measure, clip.volumeDb) : { volumeDb: clip.volumeDb }
  const notes = [
    // A sound that is silent where it plays was refused before.
    align !== 'start' && !hit ? 'its sound could not be read, so it starts on the frame' : '',
    hit?.note ?? '',
    level.note ?? '',
  ].filter((note) => note !== '')
  const atFrame = hit?.atFrame ?? targetFrame
  return {
    assetId,
    atFrame,
    align,
    sourceRange: hit ? { ...sourceRange, startSeconds: hit.startSeconds } : sourceRange,
    ...(level.volumeDb !== undefined && { volumeDb: level.volumeDb }),
    ...(role && { role }),
    ...(hit && { hitFrame: targetFrame, residualMs: hit.residualMs }),
    ...(SONG_ROLES.has(role) && songFades(atFrame)),
    ...(notes.length > 0 && { note: notes.join('; ') }),
  }
}

/** Music that opens the video comes in slowly; seconds. */
export function songFades(atFrame: number): { fadeIn: number; fadeOut: number } {
  return { fadeIn: atFrame === 0 ? OPENING_FADE_IN : SONG_FADE_IN, fadeOut: SONG_FADE_OUT }
}

/** The clip starts early enough for its hit to fall on the frame; before frame 0 its own start is cut. */
function alignHit(
  { startSeconds, endSeconds }: SourceStretch,
  hitSeconds: number,
  hitName: string,
  targetFrame: number,
  fps: number,
): { atFrame: number; startSeconds: number; residualMs: number; note?: string } {
  // The end is exclusive: a hit on it would never be heard.
  if (hitSeconds >= endSeconds) {
    refuseInvalid(
      `The sound's ${hitName} (${hitSeconds.toFixed(3)} s) is outside its sourceRange; widen the range.`,
    )
  }
  // With a hit at 0.295 s, target frame 2 and 10 fps, the hit is 3 frames in, so the wanted start
  // is -1. The clip starts on 0, its source start moves to 0.1 s and the lead is 2 frames. The
  // residual is 0.295 - 0.1 - 0.2 s, so -5 ms: the hit falls just before its frame.
  const offset = Math.max(0, hitSeconds - startSeconds)
  const wanted = targetFrame - secondsToFrames(offset, fps)
  const atFrame = Math.max(0, wanted)
  // Adds nothing unless the start was held at frame 0; then the frames lost there are cut from the
  // source.
  const start = startSeconds + (atFrame - wanted) / fps
  const lead = targetFrame - atFrame
  const residualMs = Math.round((hitSeconds - start - lead / fps) * 1000)
  if (offset <= LEAST_OFFSET) return { atFrame, startSeconds: start, residualMs }
  const early = `${lead} ${lead === 1 ? 'frame' : 'frames'} early`
  const note = `its ${hitName} is ${Math.round(offset * 1000)} ms in, so it starts ${early}`
  return { atFrame, startSeconds: start, residualMs, note }
}

/** The gain that puts a sound at its place in the mix, or a warning about the one that was asked for. */
export function roleLevel(
  role: SoundRole,
  { momentaryLufs, integratedLufs }: Pick<SoundMeasure, 'momentaryLufs' | 'integratedLufs'>,
  volumeDb?: number,
): { volumeDb?: number; note?: string } {
  const { label, lufs, measure } = SOUND_ROLES[role]
  const [low, high] = lufs
  // A sound may have no integrated level; the momentary one then stands in for it.
  const level = measure === 'integrated' ? (integratedLufs ?? momentaryLufs) : momentaryLufs
  if (level === null) return volumeDb === undefined ? {} : { volumeDb }
  const fitting = fittingGain(level, lufs)
  if (volumeDb === undefined) {
    if (fitting === 0) return {}
    return { volumeDb: fitting, note: `${fitting} dB puts it at ${label} level (${low} to ${high} LUFS)` }
  }
  // At -11 LUFS with 0 dB and a range that ends at -18, this is 7 and gets a warning. The gain
  // asked for is kept even then, and one that is too quiet is not flagged.
  const over = level + volumeDb - high
  if (over <= FLAGGED_DB) return { volumeDb }
  const played = Math.round(level + volumeDb)
  const note = `warning: at ${volumeDb} dB it plays at ${played} LUFS, ${Math.round(over)} dB over the ${label} range; ${fitting} dB fits it`
  return { volumeDb, note }
}

/** 0 where the level lies in the range; else to its middle, in half decibels. */
function fittingGain(level: number, [low, high]: readonly [number, number]): number {
  if (level >= low && level <= high) return 0
  // For a level of -10.8 and a range of -24 to -18, the middle is -21 and the gain -10.2; doubled,
  // rounded and halved, that is -10.
  const gain = Math.round(2 * ((low + high) / 2 - level)) / 2
  return Math.max(LOWEST_DB, Math.min(HIGHEST_DB, gain))
}

function targetFrameOf({ atFrame, alignTo }: SoundRequest, index: number, view: ReviewTimeline): number {
  const clip = `Clip ${index + 1}`
  let frame = atFrame
  // An alignment takes the place of any atFrame given with it.
  if (alignTo) {
    const { itemId, event, offsetFrames } = alignTo
    const landing = findLayerLanding(view, itemId, event)
    if (!landing) {
      return refuseInvalid(`${clip}: no layer ${itemId} on this timeline or in its precomps to align to.`)
    }
    // The layer exists but nothing brings it in. Frame 0 is a valid landing, hence the comparison
    // with null.
    if (landing.frame === null) {
      return refuseInvalid(
        `${clip}: “${itemId}” has no entrance to land on: no keyed move, fade, text animation, matte or transition brings it in, so it shows from frame ${landing.startFrame}. Give atFrame where it should hit, or alignTo with event "start" to hit where it starts showing. Nothing was placed.`,
      )
    }
    frame = landing.frame + offsetFrames
  }
  // Checked after the offset is added, since a negative one can lead to before frame 0. A clip
  // with neither a frame nor an alignment is refused here too.
  if (frame !== undefined && frame >= 0) return frame
  return refuseInvalid(`${clip} lands before the timeline starts; choose a later frame.`)
}

/** Nothing where the sound can't be read; a stretch without sound is refused. */
async function measureClipRange(
  measureHit: MeasureHit,
  range: SourceStretch,
  index: number,
  { id, fileName }: MediaMetadata,
): Promise<SoundMeasure | undefined> {
  const measure = await measureHit(id, range).catch(nullUnlessAborted)
  if (!measure) return undefined
  // A measurement without an onset means that the stretch was read but holds no sound.
  if (measure.onsetSeconds !== null) return measure
  const clip = `Clip ${index + 1} (${outsideText(fileName)})`
  // Both ways from here refuse; the whole file is measured only to tell the caller where its sound
  // begins. A failure of this second reading is not caught and reaches the caller.
  const whole = await measureHit(id, { startSeconds: 0, endSeconds: Number.POSITIVE_INFINITY })
  if (typeof whole?.onsetSeconds !== 'number') return refuseInvalid(`${clip} is silent. Nothing was placed.`)
  return refuseInvalid(
    `${clip} is silent in ${range.startSeconds}–${range.endSeconds} s; its sound starts at ${whole.onsetSeconds.toFixed(2)} s of the file. Give a sourceRange that includes it (place_audio lands the hit on the frame). Nothing was placed.`,
  )
}
