/*
 * Runs one change over the main timeline of a stored project and over the compositions beside it.
 * The change is given lists that hold only records, and a canvas whose numbers are above zero.
 * What it returns is laid over the stored timeline, so a list that it leaves out stays as stored.
 */
import { isRecord } from '@quobrix/agent-core/plain-data'
import type {
  Canvas,
  Composition,
  ItemKeyframes,
  Project,
  StoredTimeline,
  TimelineItem,
  Track,
  Transition,
} from '../records'
import { isNumber } from '../values/stored-fields'

/** The lists of one stored timeline; entries that are no records are left out. */
export interface TimelineLists {
  items: TimelineItem[]
  tracks: Track[]
  transitions: Transition[]
  keyframes: ItemKeyframes[]
}

/** The main timeline and every composition changed, each with its own canvas. */
export function changeTimelines<Stored extends Project>(
  project: Stored,
  change: (timeline: TimelineLists, canvas: Canvas) => Partial<TimelineLists>,
): Stored {
  const { timeline } = project
  if (!isRecord(timeline)) return project
  // An empty answer from `change` keeps the stored lists, including entries that `listsOf` left
  // out of its view.
  const changed = <Timeline extends object>(stored: Timeline, canvas: Canvas): Timeline => ({
    ...stored,
    ...change(listsOf(stored), canvas),
  })
  const compositions = recordsIn<Composition>((timeline as StoredTimeline).compositions)
  return {
    ...project,
    timeline: {
      ...changed(timeline as StoredTimeline, canvasOf(project.metadata)),
      ...(compositions.length > 0 && {
        compositions: compositions.map((composition) => changed(composition, canvasOf(composition))),
      }),
    },
  }
}

export function canvasOf(stored: unknown): Canvas {
  const { width, height, fps } = isRecord(stored) ? stored : {}
  // Zero and negative numbers count as missing: a width of 0 gives 1920, an fps of -5 gives 30.
  const positive = (value: unknown, fallback: number) => (isNumber(value) && value > 0 ? value : fallback)
  return { width: positive(width, 1920), height: positive(height, 1080), fps: positive(fps, 30) }
}

export function recordsIn<T>(list: unknown): T[] {
  // The cast checks no field of `T`; callers know only that each entry is a record.
  return (Array.isArray(list) ? list.filter(isRecord) : []) as T[]
}

function listsOf(stored: object): TimelineLists {
  const { items, tracks, transitions, keyframes } = stored as Partial<TimelineLists>
  return {
    items: recordsIn(items),
    tracks: recordsIn(tracks),
    transitions: recordsIn(transitions),
    keyframes: recordsIn(keyframes),
  }
}
