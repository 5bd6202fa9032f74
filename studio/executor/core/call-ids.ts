import { rewriteExpressionReferences } from '@/animation/drivers/expressions'
import { ItemsStore } from '@/document/core/items-store'
import { layerHandles } from '../perception/layer-handles'

const TRACK_FIELD = /^(?:source|target)?trackIds?$/i
/** The inputs and parameters of effects name layers among their values, those of graphics have fields of their own. */
const LAYER_FIELD =
  /itemIds?$|^(?:clip|source|subject|graphic|recipe)Id$|^(?:inputs|params|matte|track|words|beats|focusOn|wordsFrom)$/i

/**
 * The arguments of a call with whole ids in the place of what reads print: `T<n>` for a track, T1 the top-most, and the
 * short handle of a layer, also inside expressions.
 */
export function withWholeIds<Args>(args: Args): Args {
  const { items, itemById, tracks } = ItemsStore.getState()
  const trackIds = new Set(tracks.map(({ id }) => id))
  const stack = tracks.toSorted((a, b) => a.order - b.order)
  const trackByNumber = new Map(stack.map(({ id }, index) => [`T${index + 1}`, id]))
  let layerByHandle: ReadonlyMap<string, string> | undefined
  const trackIdOf = (name: string) => (!trackIds.has(name) && trackByNumber.get(name)) || name
  const layerIdOf = (name: string) => {
    if (name === '' || itemById.has(name)) return name
    layerByHandle ??= new Map(
      [...layerHandles(items.map(({ id }) => id))].map(([id, handle]) => [handle, id]),
    )
    return layerByHandle.get(name) ?? name
  }
  const resolve = (value: unknown, idOf: (name: string) => string): unknown => {
    if (typeof value === 'string') return idOf(value)
    if (Array.isArray(value)) return value.map((entry) => resolve(entry, idOf))
    if (typeof value !== 'object' || value === null) return value
    const isExpression = 'type' in value && value.type === 'set_expression'
    return Object.fromEntries(
      Object.entries(value).map(([field, entry]) => {
        if (TRACK_FIELD.test(field)) return [field, resolve(entry, trackIdOf)]
        if (LAYER_FIELD.test(field)) return [field, resolve(entry, layerIdOf)]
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

/** The states of a group hold the settings of each layer under its id. */
function withKeys(record: object | null, keyOf: (key: string) => string): object {
  return Object.fromEntries(Object.entries(record ?? {}).map(([key, value]) => [keyOf(key), value]))
}
