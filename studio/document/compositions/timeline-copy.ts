import { newId } from '@/base/ids'
import type { Composition } from '../records'

type CopiedLists = Required<Pick<Composition, 'items' | 'tracks' | 'transitions' | 'keyframes' | 'markers'>>

/** What people read and write: a word in it may look like an id. */
const PROSE = new Set(['text', 'label', 'name', 'note', 'description'])

/** Ids made by the studio are at least this long, so that they can be told from words in expressions and keys. */
const UUID_LENGTH = 36

/** The lists of a timeline under new ids; links, mattes, parents and expressions follow them. */
export function copyTimeline(timeline: CopiedLists): CopiedLists {
  const idOfCopy = new Map<string, string>()
  const rename = (id: string | undefined) => {
    if (id && !idOfCopy.has(id)) idOfCopy.set(id, newId())
  }
  for (const { id } of [...timeline.tracks, ...timeline.transitions, ...timeline.markers]) rename(id)
  for (const { id, linkedGroupId, originId } of timeline.items) [id, linkedGroupId, originId].forEach(rename)
  return {
    items: rewriteIds(timeline.items, idOfCopy),
    tracks: rewriteIds(timeline.tracks, idOfCopy),
    transitions: rewriteIds(timeline.transitions, idOfCopy),
    keyframes: rewriteIds(timeline.keyframes, idOfCopy),
    markers: rewriteIds(timeline.markers, idOfCopy),
  }
}

/** Records without such an id are shared with the original. */
function rewriteIds<Value>(value: Value, idOfCopy: ReadonlyMap<string, string>): Value {
  if (typeof value === 'string') return rewriteText(value, idOfCopy) as Value
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) {
    const list = value.map((entry: unknown) => rewriteIds(entry, idOfCopy))
    return list.every((entry, at) => entry === value[at]) ? value : (list as Value)
  }
  let isSame = true
  const entries = Object.entries(value).map(([key, content]): [string, unknown] => {
    const nextKey = idOfCopy.get(key) ?? key
    const nextContent = PROSE.has(key) ? content : rewriteIds(content, idOfCopy)
    if (nextKey !== key || nextContent !== content) isSame = false
    return [nextKey, nextContent]
  })
  return isSame ? value : (Object.fromEntries(entries) as Value)
}

function rewriteText(text: string, idOfCopy: ReadonlyMap<string, string>): string {
  const whole = idOfCopy.get(text)
  if (whole !== undefined || text.length <= UUID_LENGTH) return whole ?? text
  return text.replaceAll(/[\w-]+/g, (word) =>
    word.length < UUID_LENGTH ? word : (idOfCopy.get(word) ?? word),
  )
}
