import { isRecord } from '@quobrix/agent-core/plain-data'
import type { StoredTimeline, TimelineItem } from '../records'

/** Long lists that many items hold alike, as the pieces of a cut clip do. A file has each once, and the items its place. */
export type SharedLists = Pick<StoredTimeline, 'transcriptCues' | 'voicedRanges'>

type ListName = keyof SharedLists

const LIST_NAMES: readonly ListName[] = ['transcriptCues', 'voicedRanges']

/** A list keeps its text as long as it lives: an autosave writes the same ones again and again. */
const textByList = new WeakMap<readonly unknown[], string>()

/** Collects the lists of the items that it is given, and answers these without them. */
export function listCollector(): { lists: SharedLists; takeOut(item: TimelineItem): TimelineItem } {
  const lists: { [Name in ListName]?: unknown[][] } = {}
  const places = new Map<ListName, Map<string, number>>(LIST_NAMES.map((name) => [name, new Map()]))
  const placeOf = (name: ListName, list: unknown) => {
    if (!Array.isArray(list)) return list
    const text = textOfList(list)
    const known = places.get(name)!
    const place = known.get(text)
    if (place !== undefined) return place
    lists[name] ??= []
    known.set(text, lists[name].length)
    return lists[name].push(list) - 1
  }
  return { lists: lists as SharedLists, takeOut: (item) => changeLists(item, placeOf) }
}

/** An item that holds its lists already stays as it is. */
export function putListsBack(item: TimelineItem, lists: SharedLists): TimelineItem {
  return changeLists(item, (name, place) => {
    const table: unknown = lists[name]
    return typeof place === 'number' ? (Array.isArray(table) && table[place]) || [] : place
  })
}

export function withoutLists<Stored extends SharedLists>(timeline: Stored): Omit<Stored, ListName> {
  const { transcriptCues: _, voicedRanges: __, ...rest } = timeline
  return rest
}

/** Each as a field of a record. */
export function textsOfLists(lists: SharedLists): string[] {
  return LIST_NAMES.flatMap((name) => {
    const table: readonly (readonly unknown[])[] | undefined = lists[name]
    return table ? [`"${name}":[${table.map(textOfList).join()}]`] : []
  })
}

function changeLists(item: TimelineItem, change: (name: ListName, list: unknown) => unknown): TimelineItem {
  const { transcript, audioDucking } = item
  let changed = item
  if (item.type === 'subtitle' && isRecord(transcript)) {
    const cues = change('transcriptCues', transcript.cues)
    if (cues !== transcript.cues) changed = { ...item, transcript: { ...transcript, cues } } as TimelineItem
  }
  if (isRecord(audioDucking)) {
    const voicedRanges = change('voicedRanges', audioDucking.voicedRanges)
    if (voicedRanges !== audioDucking.voicedRanges) {
      changed = { ...changed, audioDucking: { ...audioDucking, voicedRanges } } as TimelineItem
    }
  }
  return changed
}

function textOfList(list: readonly unknown[]): string {
  let text = textByList.get(list)
  if (text === undefined) {
    text = JSON.stringify(list)
    textByList.set(list, text)
  }
  return text
}
