import { newId } from '@/base/ids'
import { remapItemReferences } from '../core/item-rules'
import type { Composition } from '../records'

type CopiedLists = Required<Pick<Composition, 'items' | 'tracks' | 'transitions' | 'keyframes' | 'markers'>> &
  Pick<Composition, 'compositionControls'>

type Ids = ReadonlyMap<string, string>

/** The fields that name a track, an item, its origin or its links, wherever they stand in a record. */
const REFERENCES = new Set([
  'captionId',
  'clipId',
  'itemId',
  'leftClipId',
  'linkedGroupId',
  'originId',
  'parentItemId',
  'parentTrackId',
  'pathItemId',
  'rightClipId',
  'sourceId',
  'sourceItemId',
  'targetItemId',
  'targetTrackIds',
  'tipItemId',
  'wordsFrom',
])

const RIG_KEYS = new Set(['property', 'sourceProperty', 'targetProperty'])

/** Their entries are named by whoever made the graphic or the effect. */
const OPEN_RECORDS = new Set(['params', 'values'])

/** What a script calls a layer by; an id of the studio's own is also known where it stands alone. */
const IDS_IN_SCRIPTS = /(?<=\b(?:prop|layer|audioLevel)\(\s*["'`])[^"'`]+|[\w-]{36,}/g

/** The lists of a timeline under new ids; links, mattes, parents and expressions follow them. */
export function copyTimeline(timeline: CopiedLists): CopiedLists {
  const { items, tracks, transitions, markers } = timeline
  const idOfCopy = new Map<string, string>()
  const rename = (id: string | undefined) => {
    if (id && !idOfCopy.has(id)) idOfCopy.set(id, newId())
  }
  for (const { id } of [...tracks, ...transitions, ...markers]) rename(id)
  for (const { id, linkedGroupId, originId } of items) [id, linkedGroupId, originId].forEach(rename)
  return renameInTimeline(timeline, idOfCopy)
}

/** The lists with other ids for some of their records, which all that names them follows. */
export function renameInTimeline(timeline: CopiedLists, ids: Ids): CopiedLists {
  const { items, tracks, transitions, keyframes, markers, compositionControls } = timeline
  const renamed = <Entry extends { id: string; trackId?: string }>(entry: Entry): Entry => ({
    ...followCopies(entry, ids),
    id: ids.get(entry.id) ?? entry.id,
    ...(entry.trackId !== undefined && { trackId: ids.get(entry.trackId) ?? entry.trackId }),
  })
  return {
    items: items.map((item) => remapItemReferences(renamed(item), ids)),
    tracks: tracks.map(renamed),
    transitions: transitions.map(renamed),
    keyframes: followCopies(keyframes, ids),
    markers: markers.map(renamed),
    ...(compositionControls && { compositionControls: followCopies(compositionControls, ids) }),
  }
}

/** Records that name nothing copied are shared with the original. */
function followCopies<Value>(value: Value, idOfCopy: Ids, field = ''): Value {
  if (typeof value === 'string') return followText(value, field, idOfCopy) as Value
  if (typeof value !== 'object' || value === null || OPEN_RECORDS.has(field)) return value
  if (Array.isArray(value)) {
    const list = value.map((entry: unknown) => followCopies(entry, idOfCopy, field))
    return list.every((entry, at) => entry === value[at]) ? value : (list as Value)
  }
  const isExpression = 'type' in value && value.type === 'expression'
  let isSame = true
  const entries = Object.entries(value).map(([key, content]): [string, unknown] => {
    const [nextKey, nextContent] =
      field === 'layers'
        ? followLayer(key, content, idOfCopy)
        : [key, followCopies(content, idOfCopy, isExpression && key === 'source' ? 'script' : key)]
    if (nextKey !== key || nextContent !== content) isSame = false
    return [nextKey, nextContent]
  })
  return isSame ? value : (Object.fromEntries(entries) as Value)
}

function followText(text: string, field: string, idOfCopy: Ids): string {
  if (REFERENCES.has(field)) return idOfCopy.get(text) ?? text
  if (field === 'script') return text.replaceAll(IDS_IN_SCRIPTS, (id) => idOfCopy.get(id) ?? id)
  // The weight of a parent in a rig is keyed by that parent.
  return text.startsWith('rigParent:') && RIG_KEYS.has(field)
    ? text.replace(/(?<=:)[^:]+/, (id) => idOfCopy.get(id) ?? id)
    : text
}

/** Group states keep their layers by id, recipes the ids of theirs by the names in the script. */
function followLayer(key: string, content: unknown, idOfCopy: Ids): [string, unknown] {
  return typeof content === 'string'
    ? [key, idOfCopy.get(content) ?? content]
    : [idOfCopy.get(key) ?? key, content]
}
