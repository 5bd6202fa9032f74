/*
 * Compares the film before and after one edit and returns a sentence for each thing that went
 * wrong; an empty list means that nothing was found. Both snapshots are turned into maps from the
 * origin of a shot to what lies over it, counted in frames of the shot's source, so a shot that
 * merely moved compares equal. Checks of lip sync and of markers add their own sentences to the
 * same list. The snapshots come as arguments, but linked selection and, by its arguments, the lock
 * of a track are asked of the editor at the time of the call.
 */
import { coversFrame, itemEnd } from '@/document/core/item-rules'
import { expandToLinkGroups } from '@/document/core/linked-clips'
import { isTrackLocked } from '@/document/core/open-timeline'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { EditorSnapshot, TimelineItem } from '@/document/records'
import { idsOf } from '@/editing/clips/item-ids'
import { mergeFrameIntervals } from '@/editing/clips/ripple'
import type { FrameRange } from '@/editing/records'
import type { Edit } from './edits'

/** Frames of a shot that may be rounded at each edge of a layer. */
const ROUNDING = 2

/**
 * Joins the origin of a layer to the name of a stretch in it. Splitting at it and taking the first
 * piece gives the origin back, even if the text of the layer holds the same word again.
 */
const WHILE = ' while '

/** Of each frame of each shot, what lies over it, by the shot's own frames. */
interface ShotCover {
  /**
   * One range for each piece of the shot, left unmerged so that frames played twice can be told
   * from their summed length.
   */
  own: FrameRange[]
  layers: Map<string, FrameRange[]>
}

/**
 * What lay over a frame of a shot still lies over it, lips are in sync, and clips that the edit doesn't reach are as
 * they were. The named clip has other frames than before.
 */
export function findStepFaults({ named }: Edit, before: EditorSnapshot, after: EditorSnapshot): string[] {
  // With linked selection off, an edit may part a picture from its sound, so the named clips are
  // then left out of the lip check.
  const editsSingly = !useTimelineStore.getState().linkedSelectionEnabled
  // Looked up in the items from before, since the edit may have removed the named clip.
  const edited = new Set(expandToLinkGroups(before.items, named))
  // Origins rather than ids, so that other items of the same origin are exempt too.
  const namedOrigins = new Set(before.items.filter(({ id }) => edited.has(id)).map(originOf))
  const [covers, now] = [coversOf(before), coversOf(after)]
  return [
    ...Array.from(covers).flatMap(([shot, { own, layers }]) => {
      // Undefined if no piece of the shot is left on V1; such a shot has nothing to compare.
      const cover = now.get(shot)
      // A part that is played twice lies under two things.
      const isRepeated = [own, cover?.own ?? []].some(
        (spans) => lengthOf(spans) > lengthOf(common(spans, spans)),
      )
      // Pieces of 0-50 and 30-80 add up to 100 frames but cover only 80, so frames 30-50 are
      // played twice and the shot is passed over.
      if (!cover || isRepeated || namedOrigins.has(shot)) return []
      const names = new Set([...layers.keys(), ...cover.layers.keys()])
      return [...names].flatMap((name) => {
        if (namedOrigins.has(name.split(WHILE)[0]!)) return []
        // Only frames that play both before and after are compared, so what a trim or a cut took
        // away doesn't count as lost cover.
        const kept = common(own, cover.own)
        const was = common(layers.get(name) ?? [], kept)
        const is = common(cover.layers.get(name) ?? [], kept)
        // Counts the frames covered in only one of the two. From 10-50 to 14-50 that is 40 + 36 -
        // 2 * 36 = 4, just within the 2 * (1 + 1) allowed for the edges of two ranges; 15-50 would
        // give 5 and a fault.
        const lost = lengthOf(was) + lengthOf(is) - 2 * lengthOf(common(was, is))
        return lost > ROUNDING * (was.length + is.length)
          ? [`${name} lay over ${tell(was)} of ${shot}, now over ${tell(is)}`]
          : []
      })
    }),
    ...lipFaults(before, after, editsSingly ? namedOrigins : new Set()),
    ...markerFaults(before, after),
  ]
}

/**
 * Goes through the shots on V1 piece by piece and cuts each layer, and each timed stretch within
 * it, to the piece that it overlaps. Pieces of one origin gather in one entry.
 */
function coversOf({ items, keyframes }: EditorSnapshot): Map<string, ShotCover> {
  const covers = new Map<string, ShotCover>()
  const shots = items.filter(({ trackId, type }) => trackId === 'V1' && type !== 'text')
  const filmed = new Set(shots.map(({ linkedGroupId }) => linkedGroupId))
  const heard = items.filter(({ type, linkedGroupId }) => type === 'audio' && !filmed.has(linkedGroupId))
  // Link groups that have sound but no shot on V1. Items without a group are dropped here, so
  // unlinked layers aren't taken for part of one.
  const heardAlone = new Set(heard.flatMap(({ linkedGroupId }) => linkedGroupId ?? []))
  const layers = items
    .filter(
      ({ type, trackId }) =>
        type !== 'audio' && type !== 'video' && trackId !== 'V1' && !isTrackLocked(trackId),
    )
    // Subtitles of which the picture is gone go with the sound, on under whichever shot.
    .filter(({ linkedGroupId }) => !linkedGroupId || !heardAlone.has(linkedGroupId))
    .map((layer) => ({ layer, stretches: stretchesOf(layer, keyframes) }))
  for (const shot of shots) {
    const cover: ShotCover = covers.get(originOf(shot)) ?? { own: [], layers: new Map() }
    covers.set(originOf(shot), cover)
    cover.own.push(inShot(shot, shot.from, itemEnd(shot)))
    const add = (name: string, from: number, end: number) => {
      // Ends are exclusive: a layer that ends at the frame where the shot begins doesn't lie over
      // it.
      if (from >= itemEnd(shot) || end <= shot.from) return
      const known = cover.layers.get(name) ?? []
      const span = inShot(shot, Math.max(from, shot.from), Math.min(end, itemEnd(shot)))
      cover.layers.set(name, [...known, span])
    }
    for (const { layer, stretches } of layers) {
      // Subtitles are named by the origin of the clip whose words they show, so they compare as
      // one cover whatever their own ids. If that clip is gone they go by their own origin.
      const clip = items.find(({ id }) => layer.type === 'subtitle' && id === layer.source.clipId)
      add(clip ? `words of ${originOf(clip)}` : originOf(layer), layer.from, itemEnd(layer))
      for (const { name, from, end = layer.durationInFrames } of stretches) {
        // Keeps a time within its layer: in a layer at 100 that lasts 50 frames, frame 70 falls at
        // 150 and frame -5 at 100.
        const placeOf = (frame: number) => layer.from + Math.min(Math.max(0, frame), layer.durationInFrames)
        add(`${originOf(layer)}${WHILE}${name}`, placeOf(from), placeOf(end))
      }
    }
  }
  return covers
}

/** What a person has timed within a layer, in its frames. */
function stretchesOf(
  layer: TimelineItem,
  keyframes: EditorSnapshot['keyframes'],
): { name: string; from: number; end?: number }[] {
  const { properties = [], behaviours = [] } = keyframes.find(({ itemId }) => itemId === layer.id) ?? {}
  // Keys and text changes that have a source are left out, here and below.
  const keys = properties.flatMap((lane) => lane.keyframes).filter(({ source }) => !source)
  const changes = layer.type === 'text' ? (layer.textChanges ?? []).filter(({ source }) => !source) : []
  const words = layer.type === 'text' ? [{ frame: 0, text: layer.text }, ...changes] : []
  // The stretch of a key has no end and so runs to the end of the layer. A reading ends where the
  // next entry begins: with one change at 30, a text of 90 frames has 0-30 and 30-90. This needs
  // the changes in order of their frames.
  return [
    ...keys.map(({ frame, value }) => ({ name: `past its key ${value}`, from: frame })),
    ...words.map(({ frame, text }, at) => ({
      name: `it reads ${text}`,
      from: frame,
      end: words[at + 1]?.frame,
    })),
    ...behaviours.flatMap((entry) =>
      entry.type === 'oscillate' && entry.start !== undefined
        ? [{ name: `in its ${entry.id}`, from: entry.start, end: entry.end }]
        : [],
    ),
  ]
}

/** In frames of the shot's source, or since a still began. */
function inShot(shot: TimelineItem, from: number, end: number): FrameRange {
  const { start = 0, speed = 1 } =
    shot.type === 'image' ? { start: shot.ageAtStart } : { start: shot.sourceStart, speed: shot.speed }
  // With a source start of 100, a speed of 2 and the shot at 50, frame 60 becomes 100 + 10 * 2 =
  // 120. The rounding here is one reason for the tolerance at the edges.
  const placeOf = (frame: number) => Math.round(start + (frame - shot.from) * speed)
  return { start: placeOf(from), end: placeOf(end) }
}

function originOf(item: TimelineItem): string {
  return item.originId ?? item.id
}

function common(ranges: readonly FrameRange[], others: readonly FrameRange[]): FrameRange[] {
  // Pairs that don't meet give a range whose end lies before its start, and these go to the merge
  // as they are.
  const both = ranges.flatMap((range) =>
    others.map((other) => ({
      start: Math.max(range.start, other.start),
      end: Math.min(range.end, other.end),
    })),
  )
  return mergeFrameIntervals(both)
}

/**
 * Frames in two ranges count twice, which the test for repeated parts relies on.
 */
const lengthOf = (ranges: readonly FrameRange[]) =>
  ranges.reduce((sum, { start, end }) => sum + end - start, 0)
const tell = (ranges: readonly FrameRange[]) =>
  ranges.map(({ start, end }) => `${start}-${end}`).join(', ') || 'nothing'

/** Each is named after the shot that it was made for; one at the cut behind it may go with the next. */
function markerFaults(before: EditorSnapshot, after: EditorSnapshot): string[] {
  const shotsOf = ({ items }: EditorSnapshot, label?: string) =>
    items.filter((item) => label === `over ${item.originId}`)
  const left = new Set(idsOf(after.items))
  // A marker counts only if it lay over its own shot and an item with the same id is still there
  // after the edit.
  const wasOver = before.markers.filter(({ label, frame }) =>
    shotsOf(before, label).some((shot) => coversFrame(shot, frame) && left.has(shot.id)),
  )
  return wasOver.flatMap(({ id, label }) => {
    const { frame } = after.markers.find((marker) => marker.id === id) ?? {}
    const marked = shotsOf(after, label)
    // Frame 0 is a valid place, hence the test against undefined. A removed marker is no fault.
    if (frame === undefined || marked.length === 0) return []
    // The end is included here, unlike in a cover: a marker at 50 still belongs to a shot of 0-50.
    const isOver = marked.some((shot) => shot.from <= frame && frame <= itemEnd(shot))
    const isOverNothing = !after.items.some((item) => item.trackId === 'V1' && coversFrame(item, frame))
    return isOver || isOverNothing ? [] : [`the marker "${label}" lies at ${frame}`]
  })
}

/** Where a sound is heard beside the picture of the same moment. */
function lipFaults(
  before: EditorSnapshot,
  after: EditorSnapshot,
  editedSingly: ReadonlySet<string>,
): string[] {
  const lagsOf = ({ items }: EditorSnapshot) => {
    const pictures = items.filter(({ type, linkedGroupId }) => type === 'video' && linkedGroupId)
    return items.flatMap((sound) => {
      // Takes the first picture of the same origin and speed. If one of the two ends no more than
      // 2 frames after the other begins, they aren't a pair.
      const shown = pictures.find(
        (clip) =>
          sound.type === 'audio' &&
          !editedSingly.has(originOf(clip)) &&
          sound.originId === `${clip.originId}-sound` &&
          (sound.speed ?? 1) === (clip.speed ?? 1) &&
          clip.from + ROUNDING < itemEnd(sound) &&
          sound.from + ROUNDING < itemEnd(clip),
      )
      if (!shown) return []
      const at = Math.max(shown.from, sound.from)
      // Compared at the first frame where both play. If the picture is at source frame 110 there
      // and the sound at 113, the lag is 3.
      return [{ name: sound.id, lag: Math.abs(inShot(shown, at, at).start - inShot(sound, at, at).start) }]
    })
  }
  // A lag that was there before is tolerated: if the worst was 5, a lag of 5 passes and one of 6
  // is a fault.
  const worst = Math.max(0, ...lagsOf(before).map(({ lag }) => lag))
  return lagsOf(after).flatMap(({ name, lag }) =>
    lag > Math.max(ROUNDING, worst) ? [`${name} is ${lag} frames out of lip sync`] : [],
  )
}
