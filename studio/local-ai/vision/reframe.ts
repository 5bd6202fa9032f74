/*
 * Works out the size and the position keys with which clips cover a canvas of another shape. For
 * one clip it gathers the subject's places, the cuts, the bars and the shown frames, and hands
 * them together to the framing. For many clips it goes one by one, shares one face plan among the
 * clips of a medium, and falls back to the middle where faces give nothing. Errors of a single
 * framing are logged and thrown on; the run over many clips absorbs them unless they are an abort.
 */
import { isAbortError } from '@/base/failures'
import { createLogger } from '@/base/logger'
import { newReason, TextError } from '@/base/text-error'
import { getItemIntrinsicSize } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import type {
  ReframeClipRequest,
  ReframeClipsRequest,
  ReframedClip,
  ReframedClips,
  ReframedShot,
} from '@/executor/core/ports'
import { pictureBarsOf } from './reframe-bars'
import { cutsOfRanges, type FacePlan, planFaceFraming } from './reframe-faces'
import { framingKeys, framingPath, type SubjectSample } from './reframe-framing'
import { trackMotion } from './tracks'
import { shownRangeOf, shownSourceFrames } from './tracks-range'

const log = createLogger('Reframe')

/** Keys with which a clip covers a canvas of another shape and keeps its subject in view. */
export async function reframeClip(
  request: ReframeClipRequest,
  facePlan?: FacePlan | null,
): Promise<ReframedClip> {
  const { clip, canvas, subject, smoothing, zoom, signal = new AbortController().signal } = request
  if (clip.type !== 'video' && clip.type !== 'image') throw new TextError(newReason('errors.reframePicture'))
  const event = log.startEvent('reframe')
  event.merge({ clipId: clip.id, subject: subject.kind, width: canvas.width, height: canvas.height })
  try {
    const isFilm = clip.type === 'video'
    // A face sought within a region has no plan; it is tracked like other subjects in
    // `subjectSamples`.
    const onFaces = isFilm && subject.kind === 'face' && !subject.region
    const plan = onFaces ? (facePlan ?? (await planFaceFraming([clip], signal))) : null
    const samples = plan?.samples ?? (await subjectSamples(request, signal))
    const isMoving = samples.length > 0
    // Without samples the picture has nothing to follow, so the search for cuts is spared.
    const cuts = plan?.cuts ?? (isMoving ? await cutsOfRanges([shownRangeOf(clip, canvas.fps)], signal) : [])
    const picture = await pictureBarsOf(clip, signal)
    const sourceFrames = shownSourceFrames(clip, canvas.fps)
    const source = getItemIntrinsicSize(clip)
    if (!source) throw new TextError(newReason('errors.pictureSize'))
    const input = {
      source,
      canvas,
      sourceFrames,
      subject: samples,
      cuts,
      fps: canvas.fps,
      smoothing,
      zoom,
      ...(plan && { shown: plan.shown }),
      ...(picture && { picture }),
    }
    // The first clip to use a plan leaves its path there, and later ones read the same path, so a
    // source frame shown in two clips gets one place. All users of a plan therefore need the same
    // canvas and smoothing.
    if (plan) plan.framing ??= framingPath(input)
    const { width, height, keys } = framingKeys(input, plan?.framing)
    const shots = plan && shotsOfClip(plan, clip, sourceFrames)
    event.success({ samples: samples.length, keys: keys.length, shots: shots?.length ?? 0 })
    return {
      box: { width, height },
      position: keys,
      ...(shots && { shots }),
      ...(picture && { picture }),
    }
  } catch (error) {
    event.failure(error)
    throw error
  }
}

/** Each clip by itself, but all of one medium alike. What has no face to follow stays in the middle. */
export async function reframeClips({
  clips,
  canvas,
  subject,
  smoothing,
  signal = new AbortController().signal,
  onClip,
}: ReframeClipsRequest): Promise<ReframedClips> {
  const result: ReframedClips = { plans: [], centred: [], shots: [], barred: 0 }
  const facePlans = new Map<string, FacePlan | null>()
  const framesFaces = (clip: TimelineItem) => subject === 'face' && clip.type === 'video'
  for (const [index, clip] of clips.entries()) {
    // Clips are worked in sequence, so a stop takes effect at the latest before the next one.
    signal.throwIfAborted()
    const common = { clip, canvas, smoothing, signal }
    let reframed: ReframedClip | undefined
    if (framesFaces(clip)) {
      const mediaId = clip.mediaId ?? clip.id
      if (!facePlans.has(mediaId)) {
        // Reversed clips do not shape the plan but still use one made from their forward siblings.
        // If there are none, null is stored, which `has` finds again, and the clip goes to the
        // middle.
        const others = clips.filter(
          (other) => other.mediaId === mediaId && framesFaces(other) && !other.isReversed,
        )
        facePlans.set(mediaId, others.length > 0 ? await planFaceFraming(others, signal) : null)
      }
      const plan = facePlans.get(mediaId)
      try {
        if (plan) reframed = await reframeClip({ ...common, subject: { kind: 'face' } }, plan)
      } catch (error) {
        // An abort must end the whole run; caught like other errors, it would only send this clip
        // to the middle.
        if (isAbortError(error)) throw error
        log.warn('A clip is framed on its middle', error)
      }
    }
    // Taken before the fallback, because framing on the middle makes no shots.
    const shots = reframed?.shots
    reframed ??= await reframeClip({ ...common, subject: { kind: 'center' } })
    // `every` is also true for an empty list, so a clip that shows none of the plan's shots counts
    // as centred.
    if (!shots || shots.every(({ on }) => on === 'centre')) result.centred.push(clip.id)
    else result.shots.push(...shots.map((shot) => ({ ...shot, clipId: clip.id })))
    if (reframed.picture) result.barred++
    result.plans.push({ clipId: clip.id, keys: { box: reframed.box, position: reframed.position } })
    onClip?.(index + 1, clips.length)
  }
  return result
}

async function subjectSamples(
  { clip, canvas, subject, onProgress }: ReframeClipRequest,
  signal: AbortSignal,
): Promise<readonly SubjectSample[]> {
  // No samples means the middle. An image ends here too, even if a track was asked for.
  if (subject.kind === 'center' || clip.type !== 'video') return []
  if (subject.kind === 'track') {
    const track = clip.motionTracks?.find(({ id }) => id === subject.trackId)
    // A track that names another medium holds places in another film. One that names none is
    // accepted.
    if (!track || (track.mediaId !== undefined && track.mediaId !== clip.mediaId)) {
      throw new TextError(newReason('errors.trackGone'))
    }
    return track.samples
  }
  const { kind, region } = subject
  return (await trackMotion({ clip, kind, region, fps: canvas.fps, signal, onProgress })).samples
}

/** The plan's shots as far as the clip shows them, in frames of the timeline; `to` is the first one after. */
function shotsOfClip(
  { shots }: FacePlan,
  clip: TimelineItem,
  sourceFrames: readonly number[],
): ReframedShot[] {
  // Searching by position instead of subtracting also works where frames repeat or run backwards.
  // A clip at 100 that shows source frames 50 to 79 gives a shot from 60 to 70 the positions 10 to
  // 19, hence 110 to 120.
  return shots.flatMap(({ from, to, on }) => {
    const isInside = (frame: number) => frame >= from && frame < to
    const first = sourceFrames.findIndex(isInside)
    if (first < 0) return []
    return [{ from: clip.from + first, to: clip.from + sourceFrames.findLastIndex(isInside) + 1, on }]
  })
}
