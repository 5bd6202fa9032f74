/*
 * Judges a timeline by its data alone, from spans, gains, labels and markers, without rendering a
 * frame. Each check takes the view, picks the layers that concern it and returns findings, or an
 * empty list when its rule is kept or doesn't apply. The checks share no state and can run in any
 * order. The kind of video decides how strict some of them are: short forms are expected to have
 * sound and a well-timed end card.
 */
import type { VideoKind } from '@quobrix/agent-core/records'
import { counted } from '@quobrix/agent-core/wording/counted'
import { quoteOutside } from '@quobrix/agent-core/wording/outside-text'
import { isIn3D, itemEnd } from '@/document/core/item-rules'
import type { Marker, TimelineItem } from '@/document/records'
import { isBarLabel } from '../edits/source/bar-markers'
import type { ReviewFinding, ReviewTimeline } from '../records'
import { pictureEnd } from './frame-sampling'
import { isFootage } from './motion/motion-timeline'
import { isShortForm } from './motion/timing-problems'

/** Seconds that an end card may hold, and by how much it may miss them. */
const END_CARD_SECONDS = [1.5, 3] as const
/**
 * In seconds, and less than one frame at 30 fps, so it absorbs rounding but not an extra frame.
 */
const END_CARD_TOLERANCE = 0.02
const CLIP_GAIN_MAX_DB = 6
const BEAT_TOLERANCE_FRAMES = 1

/** Sound that outlasts the picture, loud clips, and a short video without any sound. */
export function checkSound({ items }: ReviewTimeline, kind: VideoKind | undefined): ReviewFinding[] {
  const end = pictureEnd({ items })
  const sounds = items.filter((item) => item.type === 'audio' && !item.hidden)
  // An end of 0 means that there is no picture to outlast, so a timeline of sound alone passes.
  const late = sounds.filter((item) => end > 0 && itemEnd(item) > end)
  // A clip without a volume counts as 0 dB, and exactly 6 dB still passes.
  const loud = sounds.filter(({ volume = 0 }) => volume > CLIP_GAIN_MAX_DB)
  return [
    ...(late.length > 0 ? [soundPastPicture(late, end)] : []),
    ...loud.map(({ id, volume }): ReviewFinding => {
      const message = `clip gain +${volume} dB; set levels in the mix (bed −18 to −12, effects by category) and normalise the master instead`
      return { category: 'audio', code: 'loud_clip', severity: 'warn', message, itemId: id }
    }),
    ...(sounds.length === 0 && isShortForm(kind) && end > 0 ? [silentPromo] : []),
  ]
}

/** The last beat, when it is an end card. */
export function checkEndCard(view: ReviewTimeline, kind: VideoKind | undefined): ReviewFinding[] {
  const beats = view.items.filter((item) => item.type === 'composition' && !item.hidden)
  // Without beats this is -Infinity and the search below finds nothing, which the guard after it
  // turns into an empty result.
  const latest = Math.max(...beats.map(({ from }) => from))
  const last = beats.find(({ from }) => from === latest)
  // An end card must directly follow another beat on its track; a lone beat, or one after a gap,
  // isn't judged.
  const follows = beats.some((item) => item.trackId === last?.trackId && itemEnd(item) === last.from)
  if (!last || !follows || !isEndCard(last, view, kind)) return []
  // Measured to the end of the picture and not of the beat itself, so a layer that stays on after
  // the card adds to its time.
  const held = (pictureEnd(view) - last.from) / view.fps
  const [shortest, longest] = END_CARD_SECONDS
  if (held >= shortest - END_CARD_TOLERANCE && held <= longest + END_CARD_TOLERANCE) return []
  const advice =
    held < shortest ? 'give it time to be read' : 'shorten it, or give the extra time to the beat before'
  const message = `the last beat (${quoteOutside(last.label)}) holds ${held.toFixed(1)} s; an end card holds ${shortest}–${longest} s: ${advice}`
  const severity = isShortForm(kind) ? 'fail' : 'warn'
  return [
    { category: 'pacing', code: 'end_card_length', severity, message, frame: last.from, itemId: last.id },
  ]
}

/** Cuts that fall beside the beats that were marked for the music. */
export function checkCutsOnBeat({ items, fps }: ReviewTimeline, markers: readonly Marker[]): ReviewFinding[] {
  const beats = musicBeats(items, markers)
  if (beats.length === 0) return []
  const pictures = items.filter((item) => item.type !== 'audio' && !item.hidden)
  return pictures.flatMap((item): ReviewFinding[] => {
    const { id, from, trackId } = item
    // A cut needs a layer that ends exactly where this one starts on the same track; an entrance
    // after a gap, or at frame 0, is none.
    const before = from > 0 && pictures.find((other) => other.trackId === trackId && itemEnd(other) === from)
    if (!before || isSameSource(before, item)) return []
    const distanceTo = (beat: number) => Math.abs(beat - from)
    const nearest = beats.reduce((best, beat) => (distanceTo(beat) < distanceTo(best) ? beat : best))
    // Rounded before the comparison, so a beat 1.4 frames away still passes while 1.5 is reported
    // as 2 frames.
    const off = Math.round(distanceTo(nearest))
    if (off <= BEAT_TOLERANCE_FRAMES) return []
    const message = `the cut at ${(from / fps).toFixed(2)} s is ${counted(off, 'frame')} off the music's beat (frame ${Math.round(nearest)}): move it onto the beat`
    return [{ category: 'pacing', code: 'cut_off_beat', severity: 'warn', message, frame: from, itemId: id }]
  })
}

/** Lights that come or go while a layer that they light is on screen. */
export function checkLightingJumps({ items, fps }: ReviewTimeline): ReviewFinding[] {
  // A material that says nothing about lights accepts them; only an explicit false takes the layer
  // out.
  const lit = items.filter(
    (item) =>
      isIn3D(item) &&
      !item.hidden &&
      item.type !== 'camera' &&
      item.type !== 'light' &&
      item.material?.acceptsLights !== false,
  )
  return items.flatMap((light): ReviewFinding[] => {
    if (light.type !== 'light' || light.hidden) return []
    const conflicts = [light.from, itemEnd(light)].flatMap((edge, index) => {
      // Both comparisons are strict: a light that starts or ends together with the layer causes no
      // jump while it shows. For a layer from 10 to 70, an edge at 40 counts and one at 70
      // doesn't.
      const layer = lit.find((item) => edge > item.from && edge < itemEnd(item))
      return layer ? [{ edge, layer, verb: index === 0 ? 'starts' : 'ends' }] : []
    })
    // One finding per light, and its start comes before its end when both fall inside a layer.
    const [first] = conflicts
    if (!first) return []
    const { edge, layer, verb } = first
    const tell = (frame: number) => `${(frame / fps).toFixed(2)} s`
    const message = `the light ${quoteOutside(light.label || light.id)} ${verb} at ${tell(edge)} while ${quoteOutside(layer.label || layer.id)}, a lit 3D layer, shows from ${tell(layer.from)} to ${tell(itemEnd(layer))}, so its colour jumps mid-hold; give the light the layer's span (its at and duration), or key the light's intensity for a deliberate change`
    const about = { category: 'colour', code: 'lighting_jump', severity: 'fail', message } as const
    return [{ ...about, frame: edge, itemId: light.id }]
  })
}

const silentPromo: ReviewFinding = {
  category: 'audio',
  code: 'no_sound',
  severity: 'warn',
  message: 'no music or sound effects; a promo needs a bed and hits on its cuts',
}

/**
 * Expects at least one late sound. The sound that runs furthest sets the number: ends at 101 and
 * 110 against a picture of 100 give 10 frames.
 */
function soundPastPicture(late: readonly TimelineItem[], end: number): ReviewFinding {
  const past = counted(Math.max(...late.map(itemEnd)) - end, 'frame')
  const [subject, them] = late.length === 1 ? ['a sound runs', 'it'] : [`${late.length} sounds run`, 'them']
  const message = `${subject} ${past} past the last picture frame (${end}); those frames export black. Trim ${them} to end with the picture`
  const about = { category: 'technical', code: 'sound_past_picture', severity: 'fail', message } as const
  // A layer is named only when there is just one; otherwise the finding points at the frame alone.
  return { ...about, frame: end, ...(late.length === 1 && { itemId: late[0]!.id }) }
}

/** Markers that a music clip carries as its beats; none where only its bars are marked, between which others lie. */
function musicBeats(items: readonly TimelineItem[], markers: readonly Marker[]): number[] {
  // A sound without a role is taken for music, so its markers count as well.
  const music = new Set(
    items
      .filter(
        ({ type, soundRole }) => type === 'audio' && (!soundRole || ['music', 'bed'].includes(soundRole)),
      )
      .map(({ id }) => id),
  )
  const marked = markers.filter(({ clipId, note }) => clipId !== undefined && music.has(clipId) && !note)
  // This holds for an empty list too, so a timeline without music markers also has no beats.
  if (marked.every(({ label }) => label)) return []
  // Beside unlabelled beats, bars count as beats as well, but a label such as "Intro" marks a
  // section and is left out.
  return marked.filter(({ label }) => !label || isBarLabel(label)).map(({ frame }) => frame)
}

/** Jumps inside one shot are no cuts to the viewer's ear. */
function isSameSource(left: TimelineItem, right: TimelineItem): boolean {
  // Layers without media or composition have no source to compare, so a join between two of them
  // stays a cut.
  const source = right.mediaId ?? right.compositionId
  return source !== undefined && source === (left.mediaId ?? left.compositionId)
}

/** In a longer video the last beat is one only when it is named so. */
function isEndCard(beat: TimelineItem, view: ReviewTimeline, kind: VideoKind | undefined): boolean {
  // Whole words in any case: "Logo outro" matches, "Weekend" doesn't.
  if (/\b(end|outro|cta|logo|close|closing)\b/i.test(beat.label)) return true
  // In a short form the last beat counts without such a name, unless it is footage.
  return isShortForm(kind) && !isFootage(beat, view)
}
