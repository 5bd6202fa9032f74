import { rewriteExpressionReferences } from '@/animation/drivers/expression-references'
import { layerHandles, MIN_HANDLE_LENGTH } from '../perception/layer-handles'

interface NamedRecords {
  isLayer(id: string): boolean
  tracks: readonly { id: string; name: string; order: number }[]
  /** The layers of the open timeline, then those of the others, whose reads print them too. */
  timelines(): (readonly { id: string }[])[]
}

const LONGEST_ID = 200

const TRACK_FIELD = /^(?:(?:source|target)?trackIds?|above|below)$/i
/** The inputs and parameters of effects name layers among their values, those of graphics have fields of their own. */
const LAYER_FIELD =
  /itemIds?$|^(?:clip|source|subject|graphic|recipe|leftClip|rightClip)Id$|^(?:inputs|params|matte|track|words|beats|focusOn|wordsFrom|baseColorFrom)$/i
/** An edit of the engine names its layer so, unless it makes one. */
const OWN_ID_FIELD = /^ids?$/
/** The weight of a parent is a property under that parent's id. */
const LAYER_IN_PROPERTY = /(?<=^rigParent:)[^:]+/

/**
 * The arguments of a call with whole ids in the place of what reads print: `T<n>` for a track, T1 the top-most, or a name
 * that no other track has, and the short handle of a layer, also inside expressions and the names of properties.
 */
export function resolveShortIds<Args>(args: Args, { isLayer, tracks, timelines }: NamedRecords): Args {
  const trackIds = new Set(tracks.map(({ id }) => id))
  const stack = tracks.toSorted((a, b) => a.order - b.order)
  const trackByNumber = new Map(stack.map(({ id }, index) => [`T${index + 1}`, id]))
  const trackIdOf = (name: string) => {
    if (trackIds.has(name)) return name
    const [named, ...others] = tracks.filter((track) => track.name === name)
    return trackByNumber.get(name) ?? (others.length === 0 ? named?.id : undefined) ?? name
  }
  const layerIdOf = layerFinder({ isLayer, timelines })
  const resolve = (value: unknown, idOf: (name: string) => string): unknown => {
    if (typeof value === 'string') return idOf(value)
    if (Array.isArray(value)) return value.map((entry) => resolve(entry, idOf))
    if (typeof value !== 'object' || value === null) return value
    const isExpression = 'type' in value && value.type === 'set_expression'
    const isEdit = 'op' in value && !String(value.op).startsWith('add')
    return Object.fromEntries(
      Object.entries(value).map(([field, entry]) => {
        if (TRACK_FIELD.test(field)) return [field, resolve(entry, trackIdOf)]
        if (LAYER_FIELD.test(field) || (isEdit && OWN_ID_FIELD.test(field))) {
          return [field, resolve(entry, layerIdOf)]
        }
        if (field === 'property' && typeof entry === 'string') {
          return [field, entry.replace(LAYER_IN_PROPERTY, layerIdOf)]
        }
        if (isExpression && field === 'source' && typeof entry === 'string') {
          return [field, rewriteExpressionReferences(entry, layerIdOf)]
        }
        const isByLayer = field === 'layers' && typeof entry === 'object' && !Array.isArray(entry)
        return [field, resolve(isByLayer ? withKeys(entry, layerIdOf) : entry, idOf)]
      }),
    )
  }
  return resolve(args, (text) => text) as Args
}

/** Finds the whole id of a layer; any other name stays as it is. */
export function layerFinder({
  isLayer,
  timelines,
}: Pick<NamedRecords, 'isLayer' | 'timelines'>): (name: string) => string {
  let layerByHandle: ReadonlyMap<string, string> | undefined
  return (name) => {
    if (name === '' || isLayer(name)) return name
    layerByHandle ??= layersByHandle(timelines())
    // Whoever shortens an id by hand often keeps more of it.
    for (let length = Math.min(name.length, LONGEST_ID); length >= MIN_HANDLE_LENGTH; length--) {
      const id = layerByHandle.get(name.slice(0, length))
      if (id?.startsWith(name)) return id
    }
    return name
  }
}

/** A handle of several timelines means the first of them. */
function layersByHandle(timelines: (readonly { id: string }[])[]): ReadonlyMap<string, string> {
  const entries = timelines.map((items) => [...layerHandles(items.map(({ id }) => id))])
  return new Map(entries.reverse().flatMap((handles) => handles.map(([id, handle]) => [handle, id])))
}

/** The states of a group hold the settings of each layer under its id. */
function withKeys(record: object | null, keyOf: (key: string) => string): object {
  return Object.fromEntries(Object.entries(record ?? {}).map(([key, value]) => [keyOf(key), value]))
}
