import { coversFrame, itemEnd } from '@/document/core/item-rules'
import { expandToLinkGroups } from '@/document/core/linked-clips'
import { isTrackLocked } from '@/document/core/open-timeline'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { EditorSnapshot, TimelineItem } from '@/document/records'
import { mergeFrameIntervals } from '@/editing/clips/ripple'
import type { FrameRange } from '@/editing/records'
import type { Edit } from './edits'

/** Frames of a shot that may be rounded at each edge of a layer. */
const ROUNDING = 2

const SINCE = ' since its key '

/** Of each frame of each shot, what lies over it, by the shot's own frames. */
interface ShotCover {
  own: FrameRange[]
  layers: Map<string, FrameRange[]>
}

/**
 * What lay over a frame of a shot still lies over it, lips are in sync, and clips that the edit doesn't reach are as
 * they were. The named clip has other frames than before.
 */
export function findStepFaults({ named }: Edit, before: EditorSnapshot, after: EditorSnapshot): string[] {
  const editsSingly = !useTimelineStore.getState().linkedSelectionEnabled
  const edited = new Set(expandToLinkGroups(before.items, named))
  const namedOrigins = new Set(before.items.filter(({ id }) => edited.has(id)).map(originOf))
  const [covers, now] = [coversOf(before), coversOf(after)]
  return [
    ...Array.from(covers).flatMap(([shot, { own, layers }]) => {
      const cover = now.get(shot)
      // A part that is played twice lies under two things.
      const isRepeated = [own, cover?.own ?? []].some(
        (spans) => lengthOf(spans) > lengthOf(common(spans, spans)),
      )
      if (!cover || isRepeated || namedOrigins.has(shot)) return []
      const names = new Set([...layers.keys(), ...cover.layers.keys()])
      return [...names].flatMap((name) => {
        if (namedOrigins.has(name.split(SINCE)[0]!)) return []
        const kept = common(own, cover.own)
        const was = common(layers.get(name) ?? [], kept)
        const is = common(cover.layers.get(name) ?? [], kept)
        const lost = lengthOf(was) + lengthOf(is) - 2 * lengthOf(common(was, is))
        return lost > ROUNDING * (was.length + is.length)
          ? [`${name} lay over ${tell(was)} of ${shot}, now over ${tell(is)}`]
          : []
      })
    }),
    ...lipFaults(before, after, editsSingly ? namedOrigins : new Set()),
    ...markerFaults(after),
  ]
}

function coversOf({ items, keyframes }: EditorSnapshot): Map<string, ShotCover> {
  const covers = new Map<string, ShotCover>()
  const shots = items.filter(({ trackId, type }) => trackId === 'V1' && type !== 'text')
  const layers = items.filter(
    ({ type, trackId }) =>
      type !== 'audio' && type !== 'video' && trackId !== 'V1' && !isTrackLocked(trackId),
  )
  for (const shot of shots) {
    const cover: ShotCover = covers.get(originOf(shot)) ?? { own: [], layers: new Map() }
    covers.set(originOf(shot), cover)
    cover.own.push(inShot(shot, shot.from, itemEnd(shot)))
    const add = (name: string, from: number, end: number) => {
      if (from >= itemEnd(shot) || end <= shot.from) return
      const known = cover.layers.get(name) ?? []
      const span = inShot(shot, Math.max(from, shot.from), Math.min(end, itemEnd(shot)))
      cover.layers.set(name, [...known, span])
    }
    for (const layer of layers) {
      const clip = items.find(({ id }) => layer.type === 'subtitle' && id === layer.source.clipId)
      add(clip ? `words of ${originOf(clip)}` : originOf(layer), layer.from, itemEnd(layer))
      const lanes = keyframes.find(({ itemId }) => itemId === layer.id)?.properties ?? []
      for (const { frame, value } of lanes.flatMap((lane) => lane.keyframes)) {
        add(`${originOf(layer)}${SINCE}${value}`, layer.from + Math.max(0, frame), itemEnd(layer))
      }
    }
  }
  return covers
}

/** In frames of the shot's source, or since a still began. */
function inShot(shot: TimelineItem, from: number, end: number): FrameRange {
  const { start = 0, speed = 1 } =
    shot.type === 'image' ? { start: shot.ageAtStart } : { start: shot.sourceStart, speed: shot.speed }
  const placeOf = (frame: number) => Math.round(start + (frame - shot.from) * speed)
  return { start: placeOf(from), end: placeOf(end) }
}

function originOf(item: TimelineItem): string {
  return item.originId ?? item.id
}

function common(ranges: readonly FrameRange[], others: readonly FrameRange[]): FrameRange[] {
  const both = ranges.flatMap((range) =>
    others.map((other) => ({
      start: Math.max(range.start, other.start),
      end: Math.min(range.end, other.end),
    })),
  )
  return mergeFrameIntervals(both)
}

const lengthOf = (ranges: readonly FrameRange[]) =>
  ranges.reduce((sum, { start, end }) => sum + end - start, 0)
const tell = (ranges: readonly FrameRange[]) =>
  ranges.map(({ start, end }) => `${start}-${end}`).join(', ') || 'nothing'

/** Each is named after the shot that it was made for. */
function markerFaults({ items, markers }: EditorSnapshot): string[] {
  return markers.flatMap(({ label, frame }) => {
    const marked = items.filter((item) => label === `over ${item.originId}`)
    const isOver = marked.some((shot) => shot.from <= frame && frame <= itemEnd(shot))
    const isOverNothing = !items.some((item) => item.trackId === 'V1' && coversFrame(item, frame))
    return marked.length === 0 || isOver || isOverNothing ? [] : [`the marker "${label}" lies at ${frame}`]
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
      const shown = pictures.find(
        (clip) =>
          sound.type === 'audio' &&
          !editedSingly.has(originOf(clip)) &&
          sound.originId === `${clip.originId}-sound` &&
          (sound.speed ?? 1) === (clip.speed ?? 1) &&
          clip.from < itemEnd(sound) &&
          sound.from < itemEnd(clip),
      )
      if (!shown) return []
      const at = Math.max(shown.from, sound.from)
      return [{ name: sound.id, lag: Math.abs(inShot(shown, at, at).start - inShot(sound, at, at).start) }]
    })
  }
  const worst = Math.max(0, ...lagsOf(before).map(({ lag }) => lag))
  return lagsOf(after).flatMap(({ name, lag }) =>
    lag > Math.max(ROUNDING, worst) ? [`${name} is ${lag} frames out of lip sync`] : [],
  )
}
